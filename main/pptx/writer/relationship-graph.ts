// Which parts refer to which.

import { partPathForRels, resolveRelTarget } from '../../office-graphics/package'
import type { PackageArchive } from '../model'

/** By path; the package itself has the empty one. Targets need not exist. */
export interface RelationshipGraph {
  outgoing: ReadonlyMap<string, ReadonlySet<string>>
  incoming: ReadonlyMap<string, ReadonlySet<string>>
}

/** Relationships that a removed part left behind do not count. */
export function packageRelationshipGraph(archive: PackageArchive): RelationshipGraph {
  const outgoing = new Map<string, Set<string>>()
  const incoming = new Map<string, Set<string>>()
  for (const path of archive.entries.keys()) {
    const source = path.endsWith('.rels') ? partPathForRels(path) : path
    if (source === path || (source !== '' && !archive.has(source))) continue
    for (const { target, external } of archive.readRels(source).values()) {
      if (external) continue
      const part = resolveRelTarget(source, target)
      edgesOf(outgoing, source).add(part)
      edgesOf(incoming, part).add(source)
    }
  }
  return { outgoing, incoming }
}

function edgesOf(edges: Map<string, Set<string>>, path: string): Set<string> {
  let parts = edges.get(path)
  if (!parts) edges.set(path, (parts = new Set()))
  return parts
}
