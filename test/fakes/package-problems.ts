// What readers of packages insist on: parts that are XML in schema order, told by a content type, and reached by relationships that
// lead somewhere.

import { readFileSync } from 'node:fs'
import { ZipArchive } from '../../main/files/zip'
import { CONTENT_TYPES_PATH, parseRelationships, partPathForRels, relsPathFor, resolveRelTarget } from '../../main/office-graphics/package'
import { attrsOf, childrenOf, xmlParser } from '../../main/office-graphics/xml'
import { schemaProblems, type ContentModels } from './schema'

/**
 * The parentheses keep the alternatives together as a single step when this is spliced into the
 * three anchor models: exactly one object, after the position and before clientData.
 */
const OBJECT = '(sp|grpSp|graphicFrame|cxnSp|pic|contentPart|AlternateContent)'

/**
 * Each key is an element name without a prefix. Its value lists the children in their order, much
 * as a regular expression would: ? for at most one, * for any number, + for at least one, | for a
 * choice. So sheetViews holds one or more sheetView, then perhaps an extLst. The workbook lists
 * workbookProtection twice, so it is accepted on either side of AlternateContent and revisionPtr.
 */
const WORKBOOK_MODELS: ContentModels = {
  worksheet:
    'sheetPr? dimension? sheetViews? sheetFormatPr? cols* sheetData sheetCalcPr? sheetProtection? protectedRanges? scenarios? autoFilter? ' +
    'sortState? dataConsolidate? customSheetViews? mergeCells? phoneticPr? conditionalFormatting* dataValidations? hyperlinks? ' +
    'printOptions? pageMargins? pageSetup? headerFooter? rowBreaks? colBreaks? customProperties? cellWatches? ignoredErrors? smartTags? ' +
    'drawing? legacyDrawing? legacyDrawingHF? picture? oleObjects? controls? webPublishItems? tableParts? extLst?',
  sheetPr: 'tabColor? outlinePr? pageSetUpPr?',
  sheetViews: 'sheetView+ extLst?',
  sheetView: 'pane? selection* pivotSelection* extLst?',
  autoFilter: 'filterColumn* sortState? extLst?',
  filterColumn: '(filters|top10|customFilters|dynamicFilter|colorFilter|iconFilter)? extLst?',
  // The second form is that of extensions.
  conditionalFormatting: '(cfRule+ extLst?|cfRule* sqref extLst?)',
  cfRule: '(formula*|f*) colorScale? dataBar? iconSet? dxf? extLst?',
  dataValidations: 'dataValidation+',
  dataValidation: 'formula1? formula2? sqref?',
  sparklineGroup: 'colorSeries? colorNegative? colorAxis? colorMarkers? colorFirst? colorLast? colorHigh? colorLow? f? sparklines',
  hyperlinks: 'hyperlink+',
  headerFooter: 'oddHeader? oddFooter? evenHeader? evenFooter? firstHeader? firstFooter?',
  dxf: 'font? numFmt? fill? alignment? border? protection? extLst?',
  definedNames: 'definedName*',
  wsDr: '(twoCellAnchor|oneCellAnchor|absoluteAnchor|AlternateContent)*',
  twoCellAnchor: `from to ${OBJECT} clientData`,
  oneCellAnchor: `from ext ${OBJECT} clientData`,
  absoluteAnchor: `pos ext ${OBJECT} clientData`,
  table: 'autoFilter? sortState? tableColumns tableStyleInfo? extLst?',
  comments: 'authors commentList extLst?',
  workbook:
    'fileVersion? fileSharing? workbookPr? workbookProtection? AlternateContent? revisionPtr? workbookProtection? bookViews? sheets functionGroups? externalReferences? definedNames? calcPr? ' +
    'oleSize? customWorkbookViews? pivotCaches? smartTagPr? smartTagTypes? webPublishing? fileRecoveryPr? webPublishObjects? extLst?',
}

/**
 * Reading and opening happen before there is a promise, so a missing file throws at the call
 * itself instead of rejecting.
 */
export function problemsOfFile(path: string): Promise<string[]> {
  return packageProblems(ZipArchive.open(new Uint8Array(readFileSync(path))))
}

/** One line each. A real file may have some of its own, which no save mends. */
export async function packageProblems(archive: ZipArchive, models = WORKBOOK_MODELS): Promise<string[]> {
  const problems: string[] = []
  for (const { path, isFolder } of archive.entries()) {
    // Pictures and other parts that are not XML skip the checks of their text, but orphans and
    // typeProblems still look at them.
    if (isFolder || !/\.(?:xml|rels)$/.test(path)) continue
    const xml = (await archive.text(path))!
    try {
      problems.push(...schemaProblems(xml, models).map(problem => `${path}: ${problem}`))
    } catch (error) {
      // Whatever the schema check throws becomes a line, so one bad part does not hide the
      // problems of the parts after it. Its relationships are not checked here, since they would
      // be read from the same text.
      problems.push(`${path}: ${String(error)}`)
      continue
    }
    problems.push(...(path.endsWith('.rels') ? targetProblems(archive, path, xml) : await referenceProblems(archive, path, xml)))
  }
  return [...problems, ...(await typeProblems(archive)), ...(await orphans(archive))]
}

function targetProblems(archive: ZipArchive, path: string, xml: string): string[] {
  const owner = partPathForRels(path)
  const relationships = parseRelationships(xml)
  // Only targets inside the package can be looked up, so external ones and places within a part,
  // which begin with #, are passed over. The others are resolved against the owner, because a
  // target may be relative to it.
  const lost = relationships.filter(
    ({ target, external }) => !external && !target.startsWith('#') && !archive.has(resolveRelTarget(owner, target)),
  )
  const ids = relationships.map(({ id }) => id)
  // An id is reported at each place after its first: rId1, rId2, rId1 gives one line, and a third
  // rId1 would give another. An empty owner means the package itself, which has no entry to look
  // for.
  return [
    ...lost.map(({ id, target }) => `${path}: ${id} leads to ${target}`),
    ...ids.filter((id, at) => ids.indexOf(id) !== at).map(id => `${path}: ${id} twice`),
    ...(owner !== '' && !archive.has(owner) ? [`${path}: belongs to nothing`] : []),
  ]
}

async function referenceProblems(archive: ZipArchive, path: string, xml: string): Promise<string[]> {
  // A part without a relationship file has no known ids, so each id that it names is reported.
  const known = new Set(parseRelationships((await archive.text(relsPathFor(path))) ?? '').map(({ id }) => id))
  // The raw text is searched, so this relies on the literal prefix r: and on double quotes. From
  // r:embed="rId3" it takes rId3; an empty value does not match.
  const named = Array.from(xml.matchAll(/\sr:(?:id|embed|link|dm|lo|qs|cs)="([^"]+)"/g), ([, id]) => id!)
  return named.filter(id => !known.has(id)).map(id => `${path}: names ${id}, which is not there`)
}

/** Parts that nothing leads to stay in a file for good. */
async function orphans(archive: ZipArchive): Promise<string[]> {
  // Readers find the list of content types by its fixed name, not by a relationship, so it must
  // not count as an orphan.
  const paths = archive.entries().flatMap(({ path, isFolder }) => (isFolder || path === CONTENT_TYPES_PATH ? [] : [path]))
  const reached = new Set<string>()
  for (const path of paths.filter(one => one.endsWith('.rels'))) {
    // One relationship from anywhere is enough, even from a part that is itself reached by
    // nothing.
    for (const { target } of parseRelationships((await archive.text(path))!)) reached.add(resolveRelTarget(partPathForRels(path), target))
  }
  // Relationship files are found by their own paths and need nothing that leads to them.
  return paths.filter(path => !path.endsWith('.rels') && !reached.has(path)).map(path => `${path}: is reached by nothing`)
}

async function typeProblems(archive: ZipArchive): Promise<string[]> {
  const entries = xmlParser
    .parse((await archive.text(CONTENT_TYPES_PATH))!)
    .flatMap(childrenOf)
    .map(attrsOf)
  // An entry has either an Extension or a PartName; the empty array drops those that lack the one
  // asked for.
  const extensions = entries.flatMap(({ Extension }) => Extension?.toLowerCase() ?? [])
  // Part names begin with a slash and paths in the archive do not: /xl/workbook.xml has to become
  // xl/workbook.xml to be found.
  const parts = entries.flatMap(({ PartName }) => PartName?.slice(1) ?? [])
  // A part is told by its own name or by its extension in any case: xl/media/image1.PNG is covered
  // by an entry for png.
  const isTold = (path: string): boolean => parts.includes(path) || extensions.includes(path.slice(path.lastIndexOf('.') + 1).toLowerCase())
  const stored = archive.entries().flatMap(({ path, isFolder }) => (isFolder || path === CONTENT_TYPES_PATH ? [] : [path]))
  return [
    ...stored.filter(path => !isTold(path)).map(path => `${path}: has no content type`),
    ...[...extensions, ...parts].filter((key, at, all) => all.indexOf(key) !== at).map(key => `${key}: has two content types`),
    ...parts.filter(path => !archive.has(path)).map(path => `${path}: has a content type, but is not there`),
  ]
}
