// The one walk over the tags of an XML text. Everything in this folder that cuts or edits part text without a tree stands on it.

const GREATER = 62
const SLASH = 47
const QUOTE = 34
const APOSTROPHE = 39

/**
 * Steps from tag to tag. Comments, CDATA sections, processing instructions and declarations are passed over with all they
 * hold; quoted values may hold angle brackets. Markup that never ends ends the walk.
 */
export class TagCursor {
  start = 0
  end: number
  kind: 'open' | 'close' | 'empty' = 'open'

  constructor(
    readonly xml: string,
    from = 0,
  ) {
    this.end = from
  }

  next(): boolean {
    for (;;) {
      const start = this.xml.indexOf('<', this.end)
      if (start < 0) return false
      const isOther = this.xml[start + 1] === '!' || this.xml[start + 1] === '?'
      const end = isOther ? endOfOtherMarkup(this.xml, start) : endOfTag(this.xml, start)
      if (end < 0) return false
      this.end = end
      if (isOther) continue
      this.start = start
      this.kind = this.xml.charCodeAt(start + 1) === SLASH ? 'close' : this.xml.charCodeAt(end - 2) === SLASH ? 'empty' : 'open'
      return true
    }
  }

  /** Read only where it is asked for: most tags of a large part are passed over by their kind alone. */
  get name(): string {
    const from = this.start + (this.kind === 'close' ? 2 : 1)
    let to = from
    for (let code = this.xml.charCodeAt(to); code > 32 && code !== SLASH && code !== GREATER; code = this.xml.charCodeAt(to)) to++
    return this.xml.slice(from, to)
  }

  get text(): string {
    return this.xml.slice(this.start, this.end)
  }
}

function endOfTag(xml: string, start: number): number {
  for (let at = start + 1; at < xml.length; at++) {
    const code = xml.charCodeAt(at)
    if (code === GREATER) return at + 1
    if (code !== QUOTE && code !== APOSTROPHE) continue
    at = xml.indexOf(xml[at]!, at + 1)
    if (at < 0) return -1
  }
  return -1
}

function endOfOtherMarkup(xml: string, start: number): number {
  const terminator = xml.startsWith('<!--', start)
    ? '-->'
    : xml.startsWith('<![CDATA[', start)
      ? ']]>'
      : xml[start + 1] === '?'
        ? '?>'
        : '>'
  const end = xml.indexOf(terminator, start + 2)
  return end < 0 ? -1 : end + terminator.length
}
