import type { PackageEntrySource } from '../../main/office-graphics/package'

/** A package of these texts, by the names of their parts. */
export function memorySource(entries: ReadonlyMap<string, string> | Record<string, string>): PackageEntrySource {
  const texts = new Map(entries instanceof Map ? entries : Object.entries(entries))
  return {
    paths: () => [...texts.keys()],
    has: name => texts.has(name),
    readText: async name => texts.get(name)!,
    containsText: async (name, needle) => texts.get(name)!.includes(needle),
  }
}
