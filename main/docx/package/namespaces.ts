// Namespaces of the format: the Strict names with the Transitional ones that the engine works with, and the usual prefixes.

export const STRICT = 'http://purl.oclc.org/ooxml/'
const TRANSITIONAL = 'http://schemas.openxmlformats.org/'
const MICROSOFT = 'http://schemas.microsoft.com/office/'
const STRICT_RELATIONSHIP = `${STRICT}officeDocument/relationships/`
const RELATIONSHIP = `${TRANSITIONAL}officeDocument/2006/relationships/`

export const WORD = `${TRANSITIONAL}wordprocessingml/2006/main`
export const DRAWING = `${TRANSITIONAL}drawingml/2006/main`
export const WORD_DRAWING = `${TRANSITIONAL}drawingml/2006/wordprocessingDrawing`
export const SHAPE = `${MICROSOFT}word/2010/wordprocessingShape`
export const MARKUP_COMPATIBILITY = `${TRANSITIONAL}markup-compatibility/2006`

const DECLARATION = /\bxmlns(?::([A-Za-z_][\w.-]*))?\s*=\s*(?:"([^"]*)"|'([^']*)')/g

/** Each Strict name has its Transitional counterpart with the year after the first word; two are spelt anew besides. */
const STRICT_TO_TRANSITIONAL = new Map(
  [
    'wordprocessingml/main',
    'officeDocument/relationships',
    'officeDocument/math',
    'officeDocument/extendedProperties',
    'officeDocument/customProperties',
    'officeDocument/docPropsVTypes',
    'officeDocument/bibliography',
    'officeDocument/characteristics',
    'officeDocument/customXml',
    'schemaLibrary/main',
    'drawingml/main',
    'drawingml/wordprocessingDrawing',
    'drawingml/spreadsheetDrawing',
    'drawingml/picture',
    'drawingml/chart',
    'drawingml/chartDrawing',
    'drawingml/diagram',
    'drawingml/lockedCanvas',
    'drawingml/compatibility',
  ].map(name => {
    const [family, tail] = name.split('/') as [string, string]
    return [STRICT + name, `${TRANSITIONAL}${family}/2006/${hyphenated(tail)}`]
  }),
)

export const CANONICAL_PREFIX_BY_URI: ReadonlyMap<string, string> = new Map([
  [WORD, 'w'],
  [`${TRANSITIONAL}officeDocument/2006/relationships`, 'r'],
  [`${TRANSITIONAL}officeDocument/2006/math`, 'm'],
  [DRAWING, 'a'],
  [WORD_DRAWING, 'wp'],
  [`${TRANSITIONAL}drawingml/2006/picture`, 'pic'],
  [`${TRANSITIONAL}drawingml/2006/chart`, 'c'],
  [`${TRANSITIONAL}drawingml/2006/diagram`, 'dgm'],
  [`${TRANSITIONAL}drawingml/2006/lockedCanvas`, 'lc'],
  [MARKUP_COMPATIBILITY, 'mc'],
  [SHAPE, 'wps'],
  [`${MICROSOFT}word/2010/wordprocessingGroup`, 'wpg'],
  [`${MICROSOFT}word/2010/wordprocessingCanvas`, 'wpc'],
  [`${MICROSOFT}word/2010/wordml`, 'w14'],
  [`${MICROSOFT}word/2012/wordml`, 'w15'],
  ['urn:schemas-microsoft-com:vml', 'v'],
  ['urn:schemas-microsoft-com:office:office', 'o'],
  ['urn:schemas-microsoft-com:office:word', 'w10'],
])

/** Every declaration of a part, in order; the default namespace has an empty prefix. */
export function declaredNamespaces(xml: string): { prefix: string; uri: string }[] {
  return Array.from(xml.matchAll(DECLARATION), ([, prefix = '', double, single]) => ({ prefix, uri: (double ?? single)! }))
}

/** The prefixes that a part may use for the elements of its text; parts of usual packages are not rewritten. */
export function wordPrefixesOf(xml: string): string[] {
  const prefixes = declaredNamespaces(xml).flatMap(({ prefix, uri }) => (mapUriValue(uri) === WORD ? [prefix] : []))
  return [...new Set(prefixes)]
}

/** A Strict namespace or relationship type in its Transitional form; anything else as it is. */
export function mapUriValue(value: string): string {
  if (!value.startsWith(STRICT)) return value
  const namespace = STRICT_TO_TRANSITIONAL.get(value)
  if (namespace) return namespace
  return value.startsWith(STRICT_RELATIONSHIP) ? RELATIONSHIP + hyphenated(value.slice(STRICT_RELATIONSHIP.length)) : value
}

function hyphenated(name: string): string {
  return name === 'extendedProperties' || name === 'customProperties' ? name.replace('Properties', '-properties') : name
}
