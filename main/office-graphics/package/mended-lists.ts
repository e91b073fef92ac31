// Two lists make a package of its parts: of what type each is, and which is the main one. Documents open here without them, by the usual
// names of their parts. No other program does that, and nothing can be added to a list that is damaged, so both are made anew then.

import type { ZipArchive } from '../../files/zip'
import { partPictureType } from '../pictures'
import { xmlFault } from '../xml'
import { CONTENT_TYPES_PATH, contentTypesXml, type ContentTypes } from './content-types'
import { partPathForRels, relsPathFor, resolveRelTarget } from './part-paths'
import { newRelationshipsPart, parseRelationships, relationshipKind, type Relationship } from './relationships'

const OFFICE = 'application/vnd.openxmlformats-officedocument'

/** The word for such packages in the types of their parts, and the end of the main part's own. */
const MAIN_PARTS = [
  { path: 'word/document.xml', family: 'wordprocessingml', type: 'document.main' },
  { path: 'ppt/presentation.xml', family: 'presentationml', type: 'presentation.main' },
  { path: 'xl/workbook.xml', family: 'spreadsheetml', type: 'sheet.main' },
]

const ABOUT_PACKAGE = 'http://schemas.openxmlformats.org/package/2006/relationships/metadata'
const ABOUT_PARTS = [
  { kind: `${ABOUT_PACKAGE}/core-properties`, target: 'docProps/core.xml' },
  { kind: 'extended-properties', target: 'docProps/app.xml' },
  { kind: 'custom-properties', target: 'docProps/custom.xml' },
  // Saves take it away: it shows what was there before.
  ...['emf', 'jpeg', 'png', 'wmf'].map(extension => ({ kind: `${ABOUT_PACKAGE}/thumbnail`, target: `docProps/thumbnail.${extension}` })),
]

/** Most types are called like the relationships that lead to their parts, after the word for the package. These are not. */
const OTHER_TYPES = new Map([
  ['core-properties', 'application/vnd.openxmlformats-package.core-properties+xml'],
  ['customXml', 'application/xml'],
  ['customXmlProps', `${OFFICE}.customXmlProperties+xml`],
  ['diagramDrawing', 'application/vnd.ms-office.drawingml.diagramDrawing+xml'],
  ['vmlDrawing', `${OFFICE}.vmlDrawing`],
  ['diagramQuickStyle', `${OFFICE}.drawingml.diagramStyle+xml`],
  ...['custom-properties', 'drawing', 'extended-properties', 'theme', 'themeOverride'].map(
    kind => [kind, `${OFFICE}.${kind}+xml`] as const,
  ),
  ...['chart', 'diagramColors', 'diagramData', 'diagramLayout'].map(kind => [kind, `${OFFICE}.drawingml.${kind}+xml`] as const),
])

/** Answers the paths of the lists that were made anew. */
export async function mendLists(zip: ZipArchive): Promise<string[]> {
  const main = MAIN_PARTS.find(({ path }) => zip.has(path))
  const mended: string[] = []
  if (!main) return mended
  const [rootPath, typesPath] = [relsPathFor(''), CONTENT_TYPES_PATH].map(path => nameIn(zip, path)) as [string, string]
  const leadsToMain = ({ type, target }: Relationship): boolean => {
    const path = resolveRelTarget('', target)
    return path.toLowerCase() === main.path || (relationshipKind(type) === 'officeDocument' && zip.has(path))
  }
  if (!parseRelationships(await soundText(zip, rootPath)).some(leadsToMain)) {
    const others = ABOUT_PARTS.filter(({ target }) => zip.has(target))
    zip.set(rootPath, newRelationshipsPart([{ kind: 'officeDocument', target: main.path }, ...others]))
    mended.push(rootPath)
  }
  if (!/<(?:\w+:)?Types[\s/>]/.test(await soundText(zip, typesPath))) {
    const types = { ...(await typesByRelationships(zip, main.family)), [main.path]: `${OFFICE}.${main.family}.${main.type}+xml` }
    zip.set(typesPath, contentTypesXml(types, otherExtensions(zip)))
    mended.push(typesPath)
  }
  return mended
}

/** Names of parts are the same in any letter case, and a package with two lists is damaged for other programs. */
function nameIn(zip: ZipArchive, path: string): string {
  if (zip.has(path)) return path
  return zip.entries().find(entry => entry.path.toLowerCase() === path.toLowerCase())?.path ?? path
}

/** Empty for a part that is missing, or that no other program reads. */
async function soundText(zip: ZipArchive, path: string): Promise<string> {
  const text = await zip.text(path).catch(() => undefined)
  return text === undefined || xmlFault(text) !== undefined ? '' : text
}

async function typesByRelationships(zip: ZipArchive, family: string): Promise<ContentTypes> {
  const types: Record<string, string> = {}
  for (const { path: relsPath } of zip.entries().filter(({ path }) => path.endsWith('.rels'))) {
    for (const { type: relationship, target, external } of parseRelationships(await soundText(zip, relsPath))) {
      const path = resolveRelTarget(partPathForRels(relsPath), target)
      const kind = relationshipKind(relationship)
      const type = OTHER_TYPES.get(kind) ?? (path.endsWith('.xml') ? `${OFFICE}.${family}.${kind}+xml` : undefined)
      if (type !== undefined && !external && zip.has(path)) types[path] = type
    }
  }
  return types
}

function otherExtensions(zip: ZipArchive): ContentTypes {
  const extensions = zip.entries().flatMap(({ path }) => /\.(\w+)$/.exec(path)?.[1]?.toLowerCase() ?? [])
  const others = extensions.filter(extension => !['xml', 'rels'].includes(extension))
  return Object.fromEntries(others.map(extension => [extension, partPictureType(`.${extension}`) ?? 'application/octet-stream']))
}
