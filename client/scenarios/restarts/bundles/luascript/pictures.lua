-- In place of the sample's: a picture takes longer to paint than ten restarts do.
return {Take = function(_, onTaken) if onTaken then onTaken() end end}
