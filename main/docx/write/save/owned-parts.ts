// Pictures, charts, diagrams and embedded objects that nothing in the document refers to any more are taken out of the package,
// with all that only they needed.

import { ZipArchive } from '../../../files/zip'
import {
  PackageEditor,
  applyPlan,
  archiveSource,
  findUnusedParts,
  relationshipKind,
  relsPathFor,
  type Relationship,
} from '../../../office-graphics/package'
import { decodeXmlEntities } from '../../../office-graphics/xml'
import { readAttr, startTags } from '../../../office-graphics/markup'
import type { ParsedDocx } from '../../model'
import { declaredNamespaces, parseRels } from '../../package'

const OWNED_PART = /^word\/(?:media|charts|embeddings|diagrams)\//

/** Kinds of relationships that go with what used them, in lower case. */
const OWNED_KINDS = [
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

/** `before` is the package as it was opened: what nothing referred to there is not the save's business. */
export async function cleanupDocxOwnedResources(
  zip: ZipArchive,
  mainPath: string,
  before: Pick<ParsedDocx['internal'], 'documentXml' | 'originalBytes'>,
): Promise<void> {
  const editor = new PackageEditor(archiveSource(zip), 'document')
  const relationships = await editor.relationshipsOf(mainPath)
  const referenced = referencedRelationshipIds(await editor.readText(mainPath))
  for (const id of await diagramDrawings(editor, mainPath, relationships, referenced)) referenced.add(id)
  const unused = relationships.filter(({ id, type }) => id && OWNED_KINDS.includes(kindOf(type)) && !referenced.has(id))
  if (unused.length === 0) return
  const oldRelationships = await parseRels(ZipArchive.open(before.originalBytes), relsPathFor(mainPath))
  const oldReferences = referencedRelationshipIds(before.documentXml)
  const dropped = unused.filter(({ id = '' }) => oldReferences.has(id) || !oldRelationships.has(id))
  if (dropped.length === 0) return
  await editor.removeRelationships(mainPath, ({ id }) => dropped.some(relationship => relationship.id === id))
  const parts = dropped.flatMap(({ target, external }) => (external ? [] : [editor.partAt(mainPath, target)]))
  const isOwned = (path: string): boolean => OWNED_PART.test(path)
  await editor.removeParts(await findUnusedParts(editor, parts.filter(isOwned), (_, path) => isOwned(path)))
  applyPlan(zip, editor.toPlan())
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
async function diagramDrawings(
  editor: PackageEditor,
  mainPath: string,
  relationships: readonly Relationship[],
  referenced: ReadonlySet<string>,
): Promise<string[]> {
  const ids: string[] = []
  for (const { id = '', type, target } of relationships) {
    const path = editor.partAt(mainPath, target)
    if (kindOf(type) !== 'diagramdata' || !referenced.has(id) || !editor.has(path)) continue
    for (const tag of startTags(await editor.readText(path), 'dsp:dataModelExt')) ids.push(readAttr(tag, 'relId') ?? '')
  }
  return ids
}

function kindOf(type: string): string {
  return relationshipKind(type).toLowerCase()
}
