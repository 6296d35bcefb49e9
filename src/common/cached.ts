// What is worked out from an object that never changes is kept as long as the object lives.

export function cached<Key extends object, Value>(make: (key: Key) => Value): (key: Key) => Value {
  const cache = new WeakMap<Key, Value>()
  return key => {
    if (!cache.has(key)) cache.set(key, make(key))
    return cache.get(key)!
  }
}
