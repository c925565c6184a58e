/** Makes something of a key, and keeps it for the next time. */
export function remembered<Key, Made>(make: (key: Key) => Made): (key: Key) => Made {
  const known = new Map<Key, Made>();
  return (key) => {
    let made = known.get(key);
    if (made === undefined) {
      // Keys can come from the rows of a table, and would fill the memory.
      if (known.size >= most) known.clear();
      made = make(key);
      known.set(key, made);
    }
    return made;
  };
}

const most = 10_000;
