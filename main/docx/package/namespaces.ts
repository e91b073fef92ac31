// Namespaces of the format: the Strict names with the Transitional ones that the engine works with, and the usual prefixes.

import {
  A_NS,
  CHART_NS,
  MATH_NS,
  MC_NS,
  OFFICE_NS,
  OFFICE_WORD_NS,
  PIC_NS,
  R_NS,
  VML_NS,
  W14_NS,
  W15_NS,
  WPS_NS,
  WP_NS,
  W_NS,
} from '../../office-graphics/package'
export const STRICT = 'http://purl.oclc.org/ooxml/'
const TRANSITIONAL = 'http://schemas.openxmlformats.org/'
const MICROSOFT = 'http://schemas.microsoft.com/office/'
const STRICT_RELATIONSHIP = `${STRICT}officeDocument/relationships/`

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
  [W_NS, 'w'],
  [R_NS, 'r'],
  [MATH_NS, 'm'],
  [A_NS, 'a'],
  [WP_NS, 'wp'],
  [PIC_NS, 'pic'],
  [CHART_NS, 'c'],
  [`${TRANSITIONAL}drawingml/2006/diagram`, 'dgm'],
  [`${TRANSITIONAL}drawingml/2006/lockedCanvas`, 'lc'],
  [MC_NS, 'mc'],
  [WPS_NS, 'wps'],
  [`${MICROSOFT}word/2010/wordprocessingGroup`, 'wpg'],
  [`${MICROSOFT}word/2010/wordprocessingCanvas`, 'wpc'],
  [W14_NS, 'w14'],
  [W15_NS, 'w15'],
  [VML_NS, 'v'],
  [OFFICE_NS, 'o'],
  [OFFICE_WORD_NS, 'w10'],
])

/** Every declaration of a part, in order; the default namespace has an empty prefix. */
export function declaredNamespaces(xml: string): { prefix: string; uri: string }[] {
  return Array.from(xml.matchAll(DECLARATION), ([, prefix = '', double, single]) => ({ prefix, uri: (double ?? single)! }))
}

/** The same declarations again, for an element that takes the place of this one. */
export function namespaceAttributes(startTag: string): Record<string, string> {
  return Object.fromEntries(declaredNamespaces(startTag).map(({ prefix, uri }) => [prefix ? `xmlns:${prefix}` : 'xmlns', uri]))
}

/** The prefixes that a part may use for the elements of its text; parts of usual packages are not rewritten. */
export function wordPrefixesOf(xml: string): string[] {
  const prefixes = declaredNamespaces(xml).flatMap(({ prefix, uri }) => (mapUriValue(uri) === W_NS ? [prefix] : []))
  return [...new Set(prefixes)]
}

/** A Strict namespace or relationship type in its Transitional form; anything else as it is. */
export function mapUriValue(value: string): string {
  if (!value.startsWith(STRICT)) return value
  const namespace = STRICT_TO_TRANSITIONAL.get(value)
  if (namespace) return namespace
  return value.startsWith(STRICT_RELATIONSHIP) ? `${R_NS}/${hyphenated(value.slice(STRICT_RELATIONSHIP.length))}` : value
}

function hyphenated(name: string): string {
  return name === 'extendedProperties' || name === 'customProperties' ? name.replace('Properties', '-properties') : name
}
