// Words of a model as they stand in a document.

/** Models write Markdown and HTML out of habit. */
export function plain(text: string, old: string): string {
  const words = old.includes('**') ? text : text.replaceAll(/\*\*(\S(?:.{0,500}?\S)?)\*\*/g, '$1')
  return /<\/?\w+>/.test(old) ? words : withoutTags(words)
}

const TAGS = 'p|div|span|li|ul|ol|h[1-6]|b|strong|i|em|u'

function withoutTags(text: string): string {
  const lines = text.replaceAll(/<br\s*\/?>/gi, '\n')
  if (!new RegExp(`</(?:${TAGS})>`, 'i').test(lines)) return lines
  return lines
    .replaceAll(/<\/(?:p|div|li|h[1-6])>\s*/gi, '\n\n')
    .replaceAll(new RegExp(String.raw`</?(?:${TAGS})(?:\s[^<>]*)?>`, 'gi'), '')
    .replaceAll(/&(amp|lt|gt|quot|nbsp);/g, (_, name: string) => ENTITIES[name]!)
    .trim()
}

const ENTITIES: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', nbsp: '\u00a0' }
