// Whether a saved package holds the words that were on the screen. Only letters and digits are compared, in their order: signs may be
// elements of the format, and what the page shows as one piece, such as a field, is not asked for.

import { ZipArchive } from '../../files/zip'
import { relsPathFor, resolveRelTarget } from '../../office-graphics/package'
import { decodeXmlEntities, escapeXmlText } from '../../office-graphics/xml'
import { parseRels, resolveMainDocumentPath } from '../package'

/** As `lettersOf` gives them. */
export interface ShownWords {
  body: readonly string[]
  /** Of each header, footer, note and comment. */
  beside: readonly (readonly string[])[]
}

const PARTS_BESIDE = /\/(?:header|footer|footnotes|endnotes|comments)$/
const TEXT = /<(?:\w+:)?(?:t|delText)(?:\s[^<>]*)?>([^<]+)</g
/** Some programs write them within a text. */
const ASIDES = /<!--.*?-->|<\?.*?\?>|<!\[CDATA\[(.*?)\]\]>/gs
/**
 * All scripts, but no spaces, signs and characters of a font's own. Classes of Unicode take longer. Letters of two units are left out, since
 * a half that stands alone cannot be written, and neither can the last characters of all.
 */
const OTHERS = /[^0-9A-Za-z\u00C0-\u1FFF\u2C00-\uD7FF\uF900-\uFFEF]+/g

export function lettersOf(text: string): string {
  return text.replace(OTHERS, '')
}

/** The first that the package lacks. */
export async function missingWords(bytes: Uint8Array, { body, beside }: ShownWords): Promise<string | undefined> {
  const zip = ZipArchive.open(bytes)
  const mainPath = (await resolveMainDocumentPath(zip)) ?? ''
  const missing = firstMissing(body, await lettersIn(zip, mainPath))
  if (missing !== undefined || beside.length === 0) return missing
  const rels = await parseRels(zip, relsPathFor(mainPath))
  const paths = [...rels.values()].filter(({ type }) => PARTS_BESIDE.test(type)).map(({ target }) => resolveRelTarget(mainPath, target))
  const letters = (await Promise.all(paths.map(path => lettersIn(zip, path)))).join('\n')
  for (const words of beside) {
    const lost = firstMissing(words, letters)
    if (lost !== undefined) return lost
  }
  return undefined
}

function firstMissing(words: readonly string[], letters: string): string | undefined {
  let at = 0
  for (const wanted of words) {
    const found = letters.indexOf(wanted, at)
    if (found < 0) return wanted
    at = found + wanted.length
  }
  return undefined
}

async function lettersIn(zip: ZipArchive, path: string): Promise<string> {
  const written = (await zip.text(path)) ?? ''
  // Most parts have none but their declaration.
  const hasAsides = written.includes('<!') || written.includes('<?', 2)
  const xml = hasAsides ? written.replace(ASIDES, (_, raw = '') => escapeXmlText(raw as string)) : written
  const text = Array.from(xml.matchAll(TEXT), ([, words]) => words).join('')
  return lettersOf(text.includes('&') ? decodeXmlEntities(text) : text)
}
