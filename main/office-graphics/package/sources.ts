// An archive in memory, from which the parts of a package come and to which its plan goes.

import type { ZipArchive } from '../../files/zip'
import type { PackageEntrySource, PackagePlan } from './package-editor'

/** The archive must stay as it is for as long as somebody edits the package. */
export function archiveSource(archive: ZipArchive): PackageEntrySource {
  return {
    paths: () => archive.entries().flatMap(({ path, isFolder }) => (isFolder ? [] : [path])),
    has: name => archive.has(name),
    readText: async name => (await archive.text(name))!,
  }
}

/** Old parts keep their places, new ones follow in the plan's order, or in the one that `rank` gives them. */
export function applyPlan(archive: ZipArchive, plan: PackagePlan, savedAt?: Date, rank: (path: string) => number = () => 0): void {
  for (const path of plan.removedEntries) archive.remove(path)
  for (const [path, content] of plan.replaced) archive.set(path, content)
  for (const [path, content] of [...plan.added].toSorted(([a], [b]) => rank(a) - rank(b))) archive.set(path, content, savedAt)
}
