// What goes with the parts that a save takes out: all that only they needed.

import type { PackageEditor } from './package-editor'
import { partPathForRels } from './part-paths'
import type { Relationship } from './relationships'

/** Whether a part that goes may take the one along that its relationship leads to. May also refuse the whole by an error. */
export type Follow = (relationship: Relationship, path: string) => boolean

/**
 * Answers `roots` and the parts that they lead to, without those that anything else in the package still refers to and what these
 * need in turn. Relationships of the parts in `gone` do not count any more.
 */
export async function findUnusedParts(
  editor: PackageEditor,
  roots: Iterable<string>,
  follow: Follow = () => true,
  gone: ReadonlySet<string> = new Set(),
): Promise<Set<string>> {
  const unused = new Set<string>()
  const pending = [...roots]
  for (let path = pending.pop(); path !== undefined; path = pending.pop()) {
    if (unused.has(path) || !editor.has(path)) continue
    unused.add(path)
    for (const relationship of await editor.relationshipsOf(path)) {
      const target = editor.partAt(path, relationship.target)
      if (!relationship.external && follow(relationship, target)) pending.push(target)
    }
  }
  const needed: string[] = []
  for (const path of editor.paths()) {
    const owner = path.endsWith('.rels') ? partPathForRels(path) : undefined
    if (owner !== undefined && !unused.has(owner) && !gone.has(owner)) needed.push(...(await editor.targetsOf(owner)))
  }
  for (let path = needed.pop(); path !== undefined; path = needed.pop()) {
    if (unused.delete(path)) needed.push(...(await editor.targetsOf(path)))
  }
  return unused
}
