// Names for new things that nothing else has yet.

/** "Picture 3". */
export function numberedName(word: string, taken: ReadonlySet<string | undefined>, from = 1): string {
  let number = from
  while (taken.has(`${word} ${number}`)) number++
  return `${word} ${number}`
}

/** The name itself, or with a number where another has it already, in whatever letters. It is taken from then on. */
export function freeName(name: string, taken: Set<string>): string {
  let free = name
  for (let number = 2; taken.has(free.toLowerCase()); number++) free = `${name} ${number}`
  taken.add(free.toLowerCase())
  return free
}
