// Pictures, charts, diagrams and embedded objects that nothing in the document refers to any more are taken out of the package,
// with all that only they needed.

import type { ZipArchive } from '../../../files/zip'
import { CONTENT_TYPES_PATH, relsPathFor, resolveRelTarget } from '../../../office-graphics/package'
import { applySplices, decodeXmlEntities } from '../../../office-graphics/xml'
import { readAttr, readRoot, startTags, type MarkupElement } from '../../../office-graphics/markup'
import { declaredNamespaces } from '../../package'

const OWNED_PART = /^word\/(?:media|charts|embeddings|diagrams)\//

/** Kinds of relationships that go with what used them, by the end of their type. */
const DOCUMENT_OWNED_REL_TYPES = [
  'chart',
  'diagramcolors',
  'diagramdata',
  'diagramdrawing',
  'diagramlayout',
  'diagramquickstyle',
  'hyperlink',
  'image',
  'oleobject',
]

interface Relationship extends MarkupElement {
  id: string
  type: string
  /** The part that it leads to; nothing for one outside the package. */
  path?: string
}

export async function cleanupDocxOwnedResources(zip: ZipArchive, mainPath: string): Promise<void> {
  const relsPath = relsPathFor(mainPath)
  const document = await zip.text(mainPath)
  const relsXml = await zip.text(relsPath)
  if (document === undefined || relsXml === undefined) return
  const relationships = relationshipsOf(relsXml, mainPath)
  const referenced = await withDiagramDrawings(zip, relationships, referencedRelationshipIds(document))
  const dropped = relationships.filter(({ id, type }) => DOCUMENT_OWNED_REL_TYPES.includes(type) && !referenced.has(id))
  if (dropped.length === 0) return
  zip.set(
    relsPath,
    applySplices(
      relsXml,
      dropped.map(({ from, to }) => ({ from, to, insert: '' })),
    ),
  )
  await removeUnreachable(
    zip,
    dropped.flatMap(({ path }) => path ?? []),
  )
}

/** Ids in attributes of the relationships namespace, and whatever looks like an id: older drawings name pictures elsewhere. */
function referencedRelationshipIds(xml: string): Set<string> {
  const prefixes = declaredNamespaces(xml).flatMap(({ prefix, uri }) => (prefix && uri.endsWith('/relationships') ? [prefix] : []))
  const attribute = new RegExp(
    `\\s(?:(?:${[...new Set(['r', ...prefixes])].join('|')}):[\\w.-]+\\s*=\\s*(?:"([^"]*)"|'([^']*)')|[\\w.:-]+\\s*=\\s*(?:"(rId[\\w.-]*)"|'(rId[\\w.-]*)'))`,
    'gi',
  )
  return new Set(Array.from(xml.matchAll(attribute), ([, ...values]) => decodeXmlEntities(values.find(value => value !== undefined)!)))
}

/** The document does not name the drawing of a diagram: the diagram's data part does. */
async function withDiagramDrawings(
  zip: ZipArchive,
  relationships: readonly Relationship[],
  referenced: ReadonlySet<string>,
): Promise<Set<string>> {
  const all = new Set(referenced)
  for (const { id, type, path } of relationships) {
    if (type !== 'diagramdata' || !referenced.has(id) || path === undefined) continue
    const data = (await zip.text(path)) ?? ''
    for (const tag of startTags(data, 'dsp:dataModelExt')) all.add(readAttr(tag, 'relId') ?? '')
  }
  return all
}

/** Parts that something else still needs stay, with what they need themselves. */
async function removeUnreachable(zip: ZipArchive, roots: readonly string[]): Promise<void> {
  const targets = await relationshipEdges(zip)
  const candidates = reachedFrom(roots, targets, path => zip.has(path))
  const shared = [...targets].flatMap(([source, paths]) => (candidates.has(source) ? [] : paths.filter(path => candidates.has(path))))
  const retained = reachedFrom(shared, targets, path => candidates.has(path))
  const removed = [...candidates].filter(path => !retained.has(path))
  for (const path of removed) {
    zip.remove(path)
    zip.remove(relsPathFor(path))
  }
  await removeOverrides(zip, removed)
}

async function removeOverrides(zip: ZipArchive, removed: readonly string[]): Promise<void> {
  const types = await zip.text(CONTENT_TYPES_PATH)
  if (types === undefined || removed.length === 0) return
  const overrides = (readRoot(types)?.children ?? []).filter(({ from, to }) => {
    const partName = readAttr(types.slice(from, to), 'PartName')
    return partName !== undefined && removed.includes(resolveRelTarget('', decodedUri(partName)))
  })
  const splices = overrides.map(({ from, to }) => ({ from, to, insert: '' }))
  if (splices.length > 0) zip.set(CONTENT_TYPES_PATH, applySplices(types, splices))
}

/** By part, the parts that its relationships lead to. The package itself is the empty path. */
async function relationshipEdges(zip: ZipArchive): Promise<Map<string, string[]>> {
  const graph = new Map<string, string[]>()
  for (const { path } of zip.entries()) {
    const found = /^(.*?)_rels\/([^/]*)\.rels$/.exec(path)
    if (!found) continue
    const source = found[1]! + found[2]!
    graph.set(
      source,
      relationshipsOf((await zip.text(path))!, source).flatMap(relationship => relationship.path ?? []),
    )
  }
  return graph
}

function reachedFrom(roots: readonly string[], targets: ReadonlyMap<string, string[]>, isWanted: (path: string) => boolean): Set<string> {
  const reached = new Set<string>()
  const waiting = [...roots]
  for (let path = waiting.pop(); path !== undefined; path = waiting.pop()) {
    if (reached.has(path) || !OWNED_PART.test(path) || !isWanted(path)) continue
    reached.add(path)
    waiting.push(...(targets.get(path) ?? []))
  }
  return reached
}

function relationshipsOf(relsXml: string, sourcePath: string): Relationship[] {
  return (readRoot(relsXml)?.children ?? []).flatMap(place => {
    const tag = relsXml.slice(place.from, place.to)
    const id = readAttr(tag, 'Id')
    const type = readAttr(tag, 'Type')
    const target = readAttr(tag, 'Target')?.replace(/#.*/, '')
    if (!id || !type) return []
    const isInside = target && readAttr(tag, 'TargetMode')?.toLowerCase() !== 'external' && !/^[a-z][a-z\d+.-]*:/i.test(target)
    const path = isInside ? resolveRelTarget(sourcePath, decodedUri(target.replaceAll('\\', '/'))) : undefined
    return [{ ...place, id, type: type.slice(type.lastIndexOf('/') + 1).toLowerCase(), path }]
  })
}

function decodedUri(uri: string): string {
  try {
    return decodeURIComponent(uri)
  } catch {
    return uri
  }
}
