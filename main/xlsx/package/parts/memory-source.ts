// A package in memory, for tests and for workbooks that never touched the disk.

import type { PackageEntrySource } from './editor'

export function memorySource(entries: ReadonlyMap<string, string> | Record<string, string>): PackageEntrySource {
  const texts = new Map(entries instanceof Map ? entries : Object.entries(entries))
  return {
    paths: async () => [...texts.keys()],
    has: async name => texts.has(name),
    readText: async name => texts.get(name)!,
    containsText: async (name, needle) => texts.get(name)!.includes(needle),
  }
}
