// The walk over all tags of an XML text, one by one, and where a tag ends.

const GREATER_THAN = 62
const SLASH = 47
const DOUBLE_QUOTE = 34
const SINGLE_QUOTE = 39

/**
 * Steps from tag to tag. Comments, CDATA sections, processing instructions and declarations are passed over with all they
 * hold; quoted values may hold angle brackets. Markup that never ends ends the walk.
 */
export class TagCursor {
  from = 0
  to: number
  kind: 'open' | 'close' | 'empty' = 'open'

  constructor(
    readonly xml: string,
    from = 0,
  ) {
    this.to = from
  }

  next(): boolean {
    for (;;) {
      const from = this.xml.indexOf('<', this.to)
      if (from < 0) return false
      const isHidden = this.xml[from + 1] === '!' || this.xml[from + 1] === '?'
      const to = isHidden ? hiddenEnd(this.xml, from) : tagEnd(this.xml, from)
      if (to === Infinity) return false
      this.to = to
      if (isHidden) continue
      this.from = from
      this.kind = this.xml.charCodeAt(from + 1) === SLASH ? 'close' : isEmptyTag(this.xml, to) ? 'empty' : 'open'
      return true
    }
  }

  /** Read only where it is asked for: most tags of a large part are passed over by their kind alone. */
  get name(): string {
    const from = this.from + (this.kind === 'close' ? 2 : 1)
    let to = from
    while (to < this.to && !isNameEnd(this.xml.charCodeAt(to))) to++
    return this.xml.slice(from, to)
  }

  get text(): string {
    return this.xml.slice(this.from, this.to)
  }
}

/** A tag ends at the first ">" outside quotes. One that never ends takes all that follows, and its end is infinite. */
export function tagEnd(xml: string, from: number): number {
  let quote = 0
  for (let at = from; at < xml.length; at++) {
    const code = xml.charCodeAt(at)
    if (quote !== 0) {
      if (code === quote) quote = 0
    } else if (code === DOUBLE_QUOTE || code === SINGLE_QUOTE) quote = code
    else if (code === GREATER_THAN) return at + 1
  }
  return Infinity
}

/** The end of a comment, CDATA section, processing instruction or declaration, whose "<" stands at `from`. */
export function hiddenEnd(xml: string, from: number): number {
  const close = xml.startsWith('<!--', from) ? '-->' : xml.startsWith('<![CDATA[', from) ? ']]>' : xml[from + 1] === '?' ? '?>' : '>'
  const end = xml.indexOf(close, from + 2)
  return end < 0 ? Infinity : end + close.length
}

/** White space, "/" or ">". */
export function isNameEnd(code: number): boolean {
  return code <= 32 || code === SLASH || code === GREATER_THAN
}

export function isEmptyTag(xml: string, tagTo: number): boolean {
  return xml.charCodeAt(tagTo - 2) === SLASH
}
