// The entries of a package before and after a save: nothing may differ but what the save planned.

import type { ArchiveEntry } from '../contract'
import type { PackagePlan } from '../../office-graphics/package'

/**
 * Order does not matter. With unique names, equal lengths and a match for every entry on the right
 * leave no room for an extra one on the left.
 */
export function manifestsEqual(left: readonly ArchiveEntry[], right: readonly ArchiveEntry[]): boolean {
  const entries = byName(left)
  return left.length === right.length && right.every(entry => isSame(entries.get(entry.name), entry))
}

/**
 * Throws at the first difference that the plan does not explain. An entry in `plan.replaced` may
 * differ but must still be there.
 */
export function assertManifestPreserved(plan: PackagePlan, before: readonly ArchiveEntry[], after: readonly ArchiveEntry[]): void {
  const removed = new Set(plan.removedEntries)
  const old = byName(before)
  const written = byName(after)
  for (const [name, entry] of old) {
    const now = written.get(name)
    if (removed.has(name)) {
      if (now) throw new Error(`Saving should have removed ${name} but did not — aborted.`)
    } else if (!now) throw new Error(`Saving would drop ${name} — aborted.`)
    else if (!plan.replaced.has(name) && !isSame(entry, now)) throw new Error(`Saving would unexpectedly modify ${name} — aborted.`)
  }
  for (const name of plan.added.keys()) {
    if (old.has(name)) throw new Error(`Saving should have created ${name} but it already existed — aborted.`)
    if (!written.has(name)) throw new Error(`Saving should have created ${name} but did not — aborted.`)
  }
  // The loops above start from the old names and the planned ones, so an entry that is in neither
  // shows up only here.
  for (const name of written.keys()) {
    if (!old.has(name) && !plan.added.has(name)) throw new Error(`Saving would unexpectedly create ${name} — aborted.`)
  }
}

function isSame(a: ArchiveEntry | undefined, b: ArchiveEntry): boolean {
  // The compressed size counts as well, so an untouched entry that was merely packed again with
  // another result is taken as modified. A missing `a` fails the first comparison, which keeps the
  // later ones from reading it.
  return a?.crc32 === b.crc32 && a.compressedSize === b.compressedSize && a.uncompressedSize === b.uncompressedSize
}

function byName(entries: readonly ArchiveEntry[]): Map<string, ArchiveEntry> {
  return new Map(entries.map(entry => [entry.name, entry]))
}
