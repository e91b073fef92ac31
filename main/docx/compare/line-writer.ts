// Writes the paragraphs that two versions become, with the changes that were found in them.

import { joinXml } from '../../office-graphics/markup'
import type { RevisionInfo } from '../model'
import { withParagraphMarkRevision } from '../parts/paragraph-mark'
import { recordInline } from '../write'
import { withControlsIn } from './controls'
import { paragraphProperties, withoutPlace } from './paragraph-properties'
import { runXml, textXml, withPlainFields, type Stretch } from './pieces'
import { contentOf, withOldFormat } from './properties'
import type { Part } from './same-pieces'
import type { Story } from './story'

/**
 * Pieces found in both versions are `same`; `ins` stands for the new version alone and `del` for
 * the old one alone.
 */
type Status = 'same' | 'ins' | 'del'

/**
 * A piece waiting to be written. With a `format` it goes into a run; without one its `xml` is put
 * out as it stands.
 */
interface Written {
  status: Status
  xml: string
  /** The format of a run. */
  format?: string
  /**
   * Set only where the two formats count as different, so its presence alone makes the run record
   * a format change.
   */
  oldFormat?: string
  text?: string
}

/**
 * A finished paragraph. `now` or `old` is missing where that version has no paragraph end here,
 * and `linesXml` then fills it from the line below.
 */
interface WrittenLine {
  status: Status
  content: string
  now?: string
  old?: string
  change: RevisionInfo
}

/**
 * Pieces gather in `#written` until an end closes them into a line, so parts must come in reading
 * order. For the inside of a holder a second writer is used, which gets no ends and whose
 * `content()` is taken directly.
 */
export class LineWriter {
  readonly #story: Story
  readonly #lines: WrittenLine[] = []
  #written: Written[] = []
  isChanged = false

  /** `ends`: the properties of the paragraphs. */
  constructor(
    story: Story,
    readonly ends: { now: string; old: string },
  ) {
    this.#story = story
  }

  /** A piece that only one version has. */
  one(part: Part, status: 'ins' | 'del'): void {
    // Tags are never marked as revisions and do not count as a change. Bookmarks kept from the old
    // version also come in as `ins`; a `del` tag is dropped.
    if (part.kind === 'tag') {
      if (status === 'ins') this.#written.push({ status: 'same', xml: part.xml })
      return
    }
    this.isChanged = true
    if (part.kind === 'end') this.#endLine(status, status === 'ins' ? { now: part.properties } : { old: part.properties })
    else if (part.kind === 'word') for (const { text, format } of part.stretches) this.#written.push({ status, xml: '', text, format })
    else if (part.kind === 'thing') this.#written.push({ status, xml: part.xml, format: part.format })
    else if (part.kind === 'holder') this.#written.push({ status, xml: part.open + joinXml(part.content) + part.close })
    else this.#written.push({ status, xml: withPlainFields(part.xml) })
  }

  same(old: Part, now: Part): void {
    if (now.kind === 'end') {
      this.#endLine('same', { now: now.properties, old: old.kind === 'end' ? old.properties : '' })
    } else if (old.kind === 'word' && now.kind === 'word') {
      // Formats are compared stretch by stretch, so a word that is bold in one half only gets a
      // format change for that half.
      for (const stretch of together(old.stretches, now.stretches)) this.#sameRun('', stretch.format, stretch.oldFormat, stretch.text)
    } else if (old.kind === 'thing' && now.kind === 'thing') {
      this.#story.met(old.xml, now.xml)
      // Programs raise the number of a note in different ways.
      this.#sameRun(now.xml, now.format, now.xml.includes('noteRef') ? now.format : old.format)
    } else if ('xml' in now) {
      if ('xml' in old) this.#story.met(old.xml, now.xml)
      this.#written.push({ status: 'same', xml: now.xml })
    }
  }

  /**
   * Takes a holder whose content is already merged, with its changes recorded inside; hence `same`
   * even when `isChanged` is true.
   */
  element(xml: string, isChanged: boolean): void {
    this.isChanged ||= isChanged
    this.#written.push({ status: 'same', xml })
  }

  finish(): { lines: readonly WrittenLine[]; isChanged: boolean } {
    return { lines: this.#lines, isChanged: this.isChanged }
  }

  /** What was written since the last end of a line. */
  content(): string {
    // Reading empties the buffer, so a second call gives an empty string and no piece reaches two
    // lines.
    const written = this.#written
    this.#written = []
    let xml = ''
    for (let from = 0, to = 0; from < written.length; from = to) {
      const { status } = written[from]!
      // Neighbours of one status share one revision: same, del, del, ins gives three groups. Past
      // the end the status is undefined, which stops the loop.
      while (written[to]?.status === status) to++
      const content = this.#runs(written.slice(from, to))
      if (status === 'same') xml += content
      else
        xml += withControlsIn(
          recordInline(status === 'del' ? this.#story.adopted(content) : content, { [status]: this.#story.change }),
          status,
        )
    }
    return xml
  }

  #sameRun(xml: string, format: string, oldFormat: string, text?: string): void {
    const isSame = this.#story.isSameText(format, oldFormat, this.ends)
    this.isChanged ||= !isSame
    this.#written.push({ status: 'same', xml, format, ...(!isSame && { oldFormat }), ...(text !== undefined && { text }) })
  }

  #endLine(status: Status, properties: Pick<WrittenLine, 'now' | 'old'>): void {
    const { change } = this.#story
    this.#lines.push({ status, content: this.content(), change, ...properties })
    if (status === 'same') this.#story.endLine()
    const { now, old } = properties
    // An end that only one version has was already counted in `one`. With both, the line is
    // changed if merging the properties gives anything other than the new ones.
    if (now !== undefined && old !== undefined) this.isChanged ||= contentOf(paragraphProperties(now, old, this.#story)) !== contentOf(now)
  }

  /** Neighbours with one format are one run, but for pictures, notes and the like, behind which some programs read no text any more. */
  #runs(written: readonly Written[]): string {
    let xml = ''
    for (let from = 0, to = 0; from < written.length; from = to) {
      const { format, oldFormat } = written[from]!
      to = from + 1
      if (format === undefined) {
        xml += written[from]!.xml
        continue
      }
      const isText = ({ xml: content }: Written): boolean =>
        content === '' || /^<w:(?:tab|br|cr|noBreakHyphen|softHyphen)[ /]/.test(content)
      // Both neighbours must be text, breaks or the like, with equal new and old formats. A
      // picture therefore stays alone in its run, even between texts of its format.
      while (isText(written[from]!) && written[to]?.format === format && written[to]!.oldFormat === oldFormat && isText(written[to]!)) to++
      const properties = oldFormat === undefined ? format : withOldFormat('w:rPr', format, oldFormat, this.#story.change)
      xml += runXml(runContent(written.slice(from, to)), properties)
    }
    return xml
  }
}

/**
 * Text is collected until a piece of markup interrupts it: "a", "b", a tab and "c" become one text
 * "ab", the tab, and a text "c".
 */
function runContent(written: readonly Written[]): string {
  let xml = ''
  let text = ''
  for (const piece of written) {
    if (piece.text !== undefined) text += piece.text
    else {
      xml += (text && textXml(text)) + piece.xml
      text = ''
    }
  }
  return xml + (text && textXml(text))
}

/** The same text with the formats that it has in both versions. */
function together(old: readonly Stretch[], now: readonly Stretch[]): (Stretch & { oldFormat: string })[] {
  // Cuts at the borders of both versions: old "ab", "cd" against new "abc", "d" gives "ab", "c",
  // "d". The old stretches must hold at least as much text as the new ones, or `before` would be
  // undefined.
  const found: (Stretch & { oldFormat: string })[] = []
  let [oldAt, from] = [0, 0]
  for (const { text, format } of now) {
    for (let at = 0; at < text.length;) {
      const before = old[oldAt]!
      const length = Math.min(text.length - at, before.text.length - from)
      found.push({ text: text.slice(at, at + length), format, oldFormat: before.format })
      at += length
      from += length
      if (from === before.text.length) [oldAt, from] = [oldAt + 1, 0]
    }
  }
  return found
}

/**
 * A paragraph whose end was inserted or deleted is one with the next where that is undone or done. Programs differ in which of the two then
 * gives the other its properties, so both have the same.
 */
export function linesXml(lines: readonly WrittenLine[], story: Story): string {
  const { now, old } = lines.at(-1)!
  let [nextNow, nextOld] = [now ?? '', old ?? '']
  // Goes from last to first, because a line without properties for one version takes them from the
  // line after it. Several such lines in a row all get those of the next line that has them.
  const written = lines.toReversed().map(line => {
    nextNow = line.now ?? withoutPlace(nextNow)
    nextOld = line.old ?? withoutPlace(nextOld)
    const properties = paragraphProperties(nextNow, nextOld, story)
    const marked = line.status === 'same' ? properties : withParagraphMarkRevision(properties, { kind: line.status, ...line.change })
    return `<w:p>${marked}${line.content}</w:p>`
  })
  return written.toReversed().join('')
}
