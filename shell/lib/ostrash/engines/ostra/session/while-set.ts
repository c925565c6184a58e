/** Does something while members of an object have other values. */
export function whileSet<Holder extends object, Name extends keyof Holder, Result>(
  holder: Holder,
  values: Pick<Holder, Name>,
  work: () => Result,
): Result {
  const before = {} as Pick<Holder, Name>;
  for (const name in values) before[name] = holder[name];
  Object.assign(holder, values);
  try {
    return work();
  } finally {
    Object.assign(holder, before);
  }
}
