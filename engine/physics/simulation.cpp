// The physics step: bodies move, joints and colliders hold them, and the contacts are told.
#include <algorithm>
#include <map>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "engine/frame/frame_loop.h"
#include "engine/frame/time.h"
#include "engine/physics/bodies.h"
#include "engine/physics/colliders.h"
#include "engine/physics/contact.h"
#include "engine/physics/physics.h"
#include "engine/scene/receivers.h"

namespace scenix {

namespace {

// Solids that are this near still touch, so that one resting on another has one long contact.
constexpr float kContactGap = 0.01f;

// One side of a contact.
struct Party {
  Ref<AnyCollider> collider;
  Ref<AnyBody> body;
  // Noted when the two met. The same collider with another run makes a different contact.
  uint32_t run;  // of the collider
};

// The first party has the lower instance id. The contact's normal points from the second towards
// the first, so the second is told it with the sign turned.
struct Touching {
  Party first, second;
  bool isTrigger, isFlat;
  ContactPoint contact;      // as the first sees it
  Vector3 relativeVelocity;  // of the second
};

// By the ids of the two colliders, the lower first.
using Contacts = std::map<std::pair<int32_t, int32_t>, Touching>;
// What the last step found and told. The next step compares with it to tell an enter from a stay
// and to find the exits.
Contacts contacts;

// The enabled body of a world on the object or the nearest above it.
AnyBody* FindBody(Ref<SceneObject> object, bool isFlat) {
  const Class& type = isFlat ? ClassOf<Body2D>() : ClassOf<Body>();
  for (; object; object = object->GetParent()) {
    Component* body = object->GetComponent(type).Get();
    // A disabled body doesn't end the search: the next one further up may still carry the object.
    if (body != nullptr && body->IsActiveAndEnabled()) return static_cast<AnyBody*>(body);
  }
  return nullptr;
}

// No body counts as endlessly heavy: it takes no share of a push.
float InverseMassOf(const AnyBody* body) {
  return body == nullptr ? 0 : body->GetInverseMass();
}

Vector3 VelocityOf(const AnyBody* body) {
  return body == nullptr ? Vector3(0) : body->velocity;
}

void Shift(const AnyBody& body, Vector3 way) {
  if (body.IsFlat()) way.z = 0;
  Transform& place = *body.GetTransform();
  if (way != Vector3(0)) place.SetPosition(place.GetPosition() + way);
}

// Moves two bodies `distance` further apart along `normal` and adds `speed` to their parting. The
// lighter one does more of it.
void PushApart(AnyBody* first, AnyBody* second, const Vector3& normal, float distance,
               float speed) {
  // With inverse masses of 1 and 0.25 the shares are 0.8 and 0.2 of both the distance and the
  // speed. When both are 0 the total is 0 too, but the loop then skips both before it divides.
  const float total = InverseMassOf(first) + InverseMassOf(second);
  for (const auto& [body, direction] : {std::pair(first, normal), std::pair(second, -normal)}) {
    if (InverseMassOf(body) == 0) continue;
    const Vector3 share = direction * (body->GetInverseMass() / total);
    Shift(*body, share * distance);
    body->velocity += share * speed;
  }
}

void MoveBodies(float seconds) {
  for (const auto& [id, body] : AnyBody::Running()) {
    if (body->isKinematic) continue;
    if (body->useGravity) body->velocity += Physics::gravity * seconds;
    // Held at 0 so that strong drag stops a body instead of turning it round: a drag of 60 over
    // 0.02 seconds would give a factor of -0.2. The body then moves by the velocity that this step
    // has just changed.
    body->velocity *= std::max(0.0f, 1 - body->drag * seconds);
    Shift(*body, body->velocity * seconds);
  }
}

struct BrokenJoint {
  Ref<AnyJoint> joint;
  float force;
};

// Holds each joint at its length like a rod, pushing as well as pulling, and returns those that
// were overloaded. These aren't pulled in this step, and they are destroyed and told of only after
// the contacts.
std::vector<BrokenJoint> PullJoints(float seconds) {
  std::vector<BrokenJoint> broken;
  for (const auto& [id, joint] : AnyJoint::Running()) {
    AnyBody* own = FindBody(joint->GetSceneObject(), joint->IsFlat());
    AnyBody* other = joint->connectedBody.Get();
    const float inverseMass = InverseMassOf(own) + InverseMassOf(other);
    const Vector3 apart = joint->GetTransform()->GetPosition() - joint->GetAnchor();
    const float length = glm::length(apart);
    // Without a movable body there is nothing to pull, and at length 0 there is no direction to
    // pull in. Both would also be divided by below.
    if (inverseMass == 0 || length == 0 || joint->IsMarkedDestroyed()) continue;
    const float speed = glm::dot(VelocityOf(own) - VelocityOf(other), apart / length);
    // The force that would stop the parting within one step: a speed of 2 with an inverse mass of
    // 0.5 over 0.02 seconds needs 2 / 0.5 / 0.02 = 200.
    const float force = std::abs(speed) / inverseMass / seconds;
    // A break force of 0 or less never breaks. Otherwise the push takes away the whole speed along
    // the joint and corrects its length: a joint of length 2 stretched to 3 gets a distance of -1,
    // which draws the ends together.
    if (joint->breakForce > 0 && force > joint->breakForce)
      broken.push_back({joint, force});
    else
      PushApart(own, other, apart / length, joint->GetLength() - length, -speed);
  }
  return broken;
}

// Finds the contacts of one step, and pushes solids out of each other on the way.
class ContactSearch {
 public:
  Contacts Run() {
    for (const auto& [id, collider] : AnyCollider::Running()) Enter(*collider);
    // Along x, each collider meets only those that begin before it ends.
    std::stable_sort(entries_.begin(), entries_.end(),
                     [](const Entry& a, const Entry& b) { return a.low.x < b.low.x; });
    for (auto a = entries_.begin(); a != entries_.end(); ++a) {
      for (auto b = a + 1; b != entries_.end() && b->low.x <= a->high.x; ++b) {
        if (!CanMeet(*a, *b)) continue;
        // Ordered by id and not by place along x, so that a pair has the same key and the same
        // first party in each step, however the two move.
        const bool isInOrder = a->collider->GetInstanceId() < b->collider->GetInstanceId();
        Meet(isInOrder ? *a : *b, isInOrder ? *b : *a);
      }
    }
    return std::move(found_);
  }

 private:
  struct Entry {
    AnyCollider* collider;
    AnyBody* body;
    Vector3 low, high;
    size_t firstShape, shapeCount;
    Vector3 bodyPosition;  // when the shapes were taken
  };

  void Enter(AnyCollider& collider) {
    const size_t first = shapes_.size();
    collider.AddShapes(shapes_);
    if (shapes_.size() == first) return;
    Vector3 low = shapes_[first].center, high = low;
    for (const Shape& shape : std::span(shapes_).subspan(first)) {
      // Widened by the gap, or solids that are near but don't overlap could be passed over before
      // Meet measures them.
      const Vector3 extents = shape.GetExtents() + kContactGap;
      low = glm::min(low, shape.center - extents);
      high = glm::max(high, shape.center + extents);
    }
    // Such an entry would also break the order that the sort relies on.
    if (!(low.x <= high.x)) return;  // at no number
    AnyBody* body = FindBody(collider.GetSceneObject(), collider.IsFlat());
    entries_.push_back({&collider, body, low, high, first, shapes_.size() - first,
                        body == nullptr ? Vector3(0) : body->GetTransform()->GetPosition()});
  }

  static bool CanMeet(const Entry& a, const Entry& b) {
    // Two colliders without a body both have a null one and so never meet, not even as triggers.
    // Neither do colliders of the same body.
    return a.body != b.body && a.low.y <= b.high.y && b.low.y <= a.high.y && a.low.z <= b.high.z &&
           b.low.z <= a.high.z && a.collider->IsFlat() == b.collider->IsFlat();
  }

  // Where they are now: an earlier contact of this step may have pushed the body.
  std::span<const Shape> ShapesOf(Entry& entry) {
    const std::span shapes(shapes_.data() + entry.firstShape, entry.shapeCount);
    if (InverseMassOf(entry.body) > 0) {
      const Vector3 position = entry.body->GetTransform()->GetPosition();
      // Moves the stored shapes themselves, so the position is noted at once, or the next call
      // would add the same shift again. Turning isn't followed, only the place.
      for (Shape& shape : shapes) shape.center += position - entry.bodyPosition;
      entry.bodyPosition = position;
    }
    return shapes;
  }

  Overlap DeepestOverlap(Entry& first, Entry& second) {
    const auto own = ShapesOf(first), others = ShapesOf(second);
    std::optional<Overlap> deepest;
    for (const Shape& a : own) {
      for (const Shape& b : others) {
        const Overlap overlap = FindOverlap(a, b, first.collider->IsFlat());
        // The greatest depth stands for the whole pair. There is at least one, since Enter takes
        // no collider without shapes.
        if (!deepest || overlap.depth > deepest->depth) deepest = overlap;
      }
    }
    // No shapes overlap, yet one collider may say that it encloses the other's first shape. Depth
    // 0 makes this a touch that moves nothing.
    if (deepest->depth < 0 && (first.collider->Encloses(others.front().center) ||
                               second.collider->Encloses(own.front().center))) {
      deepest->depth = 0;
    }
    return *deepest;
  }

  void Meet(Entry& first, Entry& second) {
    const bool isTrigger = first.collider->isTrigger || second.collider->isTrigger;
    // Solids that can't be moved need no contact, but a trigger still reports them.
    if (!isTrigger && InverseMassOf(first.body) + InverseMassOf(second.body) == 0) return;
    const Overlap overlap = DeepestOverlap(first, second);
    // Triggers must really touch, while solids may be up to the gap apart. The negated test drops
    // a depth that is no number.
    if (!(overlap.depth >= (isTrigger ? 0 : -kContactGap))) return;

    // Taken before the push below changes the velocities, so that receivers learn how fast the two
    // came together.
    const Vector3 velocity = VelocityOf(second.body) - VelocityOf(first.body);
    found_.emplace(std::pair(first.collider->GetInstanceId(), second.collider->GetInstanceId()),
                   Touching{{first.collider, first.body, first.collider->GetRun()},
                            {second.collider, second.body, second.collider->GetRun()},
                            isTrigger,
                            first.collider->IsFlat(),
                            {overlap.point, overlap.normal},
                            velocity});
    if (isTrigger) return;
    // The normal points towards the first, so a positive product is the speed of approach. Adding
    // just that much parting speed stops it without a bounce, and bodies already parting keep
    // their speeds. Within the gap the depth is negative and nothing is shifted.
    PushApart(first.body, second.body, overlap.normal, std::max(0.0f, overlap.depth),
              std::max(0.0f, glm::dot(velocity, overlap.normal)));
  }

  std::vector<Entry> entries_;
  std::vector<Shape> shapes_;
  Contacts found_;
};

// In the order of ContactKind.
enum class Moment { Enter, Exit, Stay };

ContactKind KindOf(const Touching& touching, Moment moment) {
  const auto first = touching.isTrigger
                         ? touching.isFlat ? ContactKind::TriggerEnter2D : ContactKind::TriggerEnter
                     : touching.isFlat ? ContactKind::CollisionEnter2D
                                       : ContactKind::CollisionEnter;
  // Relies on each family in ContactKind listing its enter, exit and stay next to each other, in
  // the order of Moment: a stay is the enter plus 2.
  return static_cast<ContactKind>(static_cast<int>(first) + static_cast<int>(moment));
}

// `side` is 1 for the first party and -1 for the second.
void TellParty(const Touching& touching, Moment moment, float side) {
  const Party& own = side > 0 ? touching.first : touching.second;
  const Party& other = side > 0 ? touching.second : touching.first;
  if (!own.collider) return;
  Contact contact{KindOf(touching, moment), other.collider, nullptr};
  const auto tell = [&](ContactReceiver& receiver) {
    // Asked again for each receiver, because the one before may have destroyed the other collider.
    if (!other.collider || !receiver.Hears(contact.kind)) return;
    // Made for the first receiver that listens and then shared by the rest, so a contact that
    // nobody hears costs no allocation. A trigger's contact goes without one.
    if (!touching.isTrigger && !contact.collision) {
      contact.collision = std::make_shared<Collision>(Collision{
          other.collider, other.collider->GetSceneObject(), touching.relativeVelocity * side, {}});
      if (moment != Moment::Exit) {
        contact.collision->contacts = {{touching.contact.point, touching.contact.normal * side}};
      }
    }
    receiver.Tell(contact);
  };
  const Ref<SceneObject> object = own.collider->GetSceneObject();
  TellReceivers<ContactReceiver>(object, tell);
  // A body further up hears of its children's colliders as well. On the same object it would be
  // told twice.
  if (own.body && own.body->GetSceneObject() != object) {
    TellReceivers<ContactReceiver>(own.body->GetSceneObject(), tell);
  }
}

bool IsRunning(const Party& party) {
  return party.collider && party.collider->IsActiveAndEnabled() &&
         party.collider->GetRun() == party.run;
}

bool IsSameContact(const Touching& a, const Touching& b) {
  // A collider that turns into a trigger, or back, ends the old contact and begins a new one.
  return a.isTrigger == b.isTrigger && a.first.run == b.first.run && a.second.run == b.second.run;
}

void TellContacts(Contacts now) {
  const Contacts before = std::exchange(contacts, {});
  const auto lasts = [](const Contacts& others, const Contacts::value_type& contact) {
    const auto found = others.find(contact.first);
    return found != others.end() && IsSameContact(found->second, contact.second);
  };
  const auto tell = [](const Touching& touching, Moment moment) {
    TellParty(touching, moment, 1);
    TellParty(touching, moment, -1);
  };
  // Exits are told before any enter or stay. They include pairs that still touch but whose run or
  // trigger state has changed.
  for (const auto& contact : before) {
    if (!lasts(now, contact)) tell(contact.second, Moment::Exit);
  }
  for (auto contact = now.begin(); contact != now.end();) {
    // A bullet that its first hit has switched off hits nothing else.
    const bool isRunning = IsRunning(contact->second.first) && IsRunning(contact->second.second);
    const bool isOld = lasts(before, *contact);
    if (isRunning) tell(contact->second, isOld ? Moment::Stay : Moment::Enter);
    // A new contact that was never told is forgotten, so that no exit follows without an enter. An
    // old one stays on the list even when a party has stopped, and its exit is told once a later
    // search no longer finds it.
    contact = isRunning || isOld ? std::next(contact) : now.erase(contact);
  }
  contacts = std::move(now);
}

void TellBroken(const std::vector<BrokenJoint>& broken) {
  for (const BrokenJoint& each : broken) {
    // A receiver of the contacts may have destroyed the joint since it broke.
    if (!each.joint) continue;
    Destroy(each.joint);
    TellReceivers<JointReceiver>(each.joint->GetSceneObject(), [&](JointReceiver& receiver) {
      receiver.OnJointBreak(each.joint, each.force);
    });
  }
}

void Step() {
  // Without bodies nothing can meet, but contacts left from the step before still need their exits
  // told.
  if (AnyBody::Running().empty() && contacts.empty()) return;
  MoveBodies(Time::FixedDelta());
  const std::vector<BrokenJoint> broken = PullJoints(Time::FixedDelta());
  // Runs after the bodies have moved and the joints have pulled, so the contacts are found at
  // those places and solids have the last word on them.
  TellContacts(ContactSearch().Run());
  TellBroken(broken);
}

// Set while the program loads, which enters the step without anyone calling for it. A reset drops
// the contacts without telling their exits.
const bool kEntered = [] {
  FrameLoop::AddStep(FrameLoop::Phase::Physics, &Step);
  FrameLoop::AddStep(FrameLoop::Phase::Reset, [] {
    contacts.clear();
    Physics::gravity = Physics::kEarthGravity;
  });
  return true;
}();

}  // namespace

}  // namespace scenix
