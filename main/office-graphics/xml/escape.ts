// Text in and out of XML.

/** What XML 1.0 forbids in any form: control characters, U+FFFE, U+FFFF and halves of surrogate pairs. */
const ILLEGAL_XML_CHARS =
  /[\u0000-\u0008\u000B\u000C\u000E-\u001F\uFFFE\uFFFF]|[\uD800-\uDBFF](?![\uDC00-\uDFFF])|(?<![\uD800-\uDBFF])[\uDC00-\uDFFF]/g

/** Most texts hold none of these, and a part has a great many. */
const MAY_NEED_ESCAPE = /[\u0000-\u001F"&<>\uD800-\uDFFF\uFFFE\uFFFF]/

const ENTITY = /&(?:#x([0-9a-fA-F]+)|#([0-9]+)|(amp|lt|gt|quot|apos));/g
const PREDEFINED: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

export function escapeXmlText(text: string): string {
  if (!MAY_NEED_ESCAPE.test(text)) return text
  return text.replace(ILLEGAL_XML_CHARS, '').replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
}

/** For values in double quotes, where a reader takes a plain line break or tab for a space. */
export function escapeXmlAttr(text: string): string {
  if (!MAY_NEED_ESCAPE.test(text)) return text
  return escapeXmlText(text)
    .replaceAll('"', '&quot;')
    .replace(/[\t\n\r]/g, character => `&#x${character.charCodeAt(0).toString(16).toUpperCase()};`)
}

/** Predefined entities and numeric references, decoded together and once; anything else stays as written. */
export function decodeXmlEntities(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(ENTITY, (whole, hex?: string, decimal?: string, name?: string) => {
    if (name) return PREDEFINED[name]!
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return isCharacter(code) ? String.fromCodePoint(code) : whole
  })
}

function isCharacter(code: number): boolean {
  return code > 0 && code <= 0x10ffff && (code < 0xd800 || code > 0xdfff)
}
