// Two versions of a document become a third, which is the new one with everything that was changed as tracked changes.

import type { ReadonlyBytes } from '../../../common'
import { applyPlan, dropOutdatedParts } from '../../office-graphics/package'
import { joinXml, rawAttr, splitElement, splitXmlChildren, startTags, withoutElements, type XmlChild } from '../../office-graphics/markup'
import type { RevisionInfo } from '../model'
import { openDocument } from '../package'
import { NOTE_PART_PATH, type NoteKind } from '../parts/notes'
import { THEME_PART_PATH } from '../parts/theme'
import { uniqueRevisionIds } from '../write'
import { mergedBlocks } from './blocks'
import { Notes, withNotes, type NoteTexts } from './notes'
import { OldNames } from './old-names'
import { OldParts, PackageParts, type References } from './old-parts'
import { withNewNumbers, withoutOwnNumbers } from './own-numbers'
import { bodyOf, childrenOf, emptied, tidied, withBody, withContent, withNamespacesOf } from './part-texts'
import { contentOf } from './properties'
import { Sections } from './sections'
import { instructionOf, withPlainFields } from './pieces'
import type { Story } from './story'
import { StyleLooks } from './style-looks'
import { Vocabulary } from './word-sets'

/**
 * The two flags are independent. isSame looks at what the merge wrote, hadChanges at the main
 * parts as stored, so both are true when the versions differ by nothing more than changes already
 * tracked in one of them.
 */
export interface Comparison {
  bytes: Uint8Array
  /** Nothing was changed. */
  isSame: boolean
  /** A version held tracked changes: they count as accepted. */
  hadChanges: boolean
}

const STYLES = 'word/styles.xml'
const SETTINGS = 'word/settings.xml'
/**
 * The note kind completes it: footnote gives the ending footnotes+xml.
 */
const NOTE_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.'
/**
 * The white space at the end keeps longer names out: w:delText and w:insideH do not match, while
 * w:rPrChange does through the last alternative. Without a g flag, test() keeps no position
 * between calls, so the constant can be shared.
 */
const TRACKED = /<w:(?:ins|del|moveFrom|moveTo|cellIns|cellDel|\w+Change)\s/
/** Far from those that a document has, whose ids are counted from 0. */
const FIRST_NUMBER = 900_000
const TWO_MINUTES_MS = 120_000

/** `onProgress` hears which share of the text is done. */
export async function compareDocx(
  old: ReadonlyBytes,
  now: ReadonlyBytes,
  change: RevisionInfo,
  onProgress: (share: number) => void = () => {},
): Promise<Comparison> {
  return (await VersionPair.open(old, now, change, onProgress)).merged()
}

/** A version and what is read of it at once. */
interface Version {
  parts: PackageParts
  mainPath: string
  /** The main part as it is stored. */
  stored: string
  main: string
  body: readonly XmlChild[]
  notes: NoteTexts
  looks: StyleLooks
  /** The text of a part; empty for one that is missing. */
  textOf(path: string | undefined): Promise<string>
}

/**
 * The result is built in the package of the new version. An instance serves a single merge,
 * because the turn, the last number, the progress and the list of written texts run on from one
 * part to the next and are not reset.
 */
class VersionPair {
  readonly #old: Version
  readonly #now: Version
  readonly #names: OldNames
  readonly #parts: OldParts
  readonly #sections: Sections
  readonly #notes: Notes
  readonly #vocabulary = new Vocabulary()
  readonly #bookmarks: ReadonlySet<string | undefined>
  /**
   * Words in field instructions of either version that are names of bookmarks in the old one, with
   * whether the new version has that bookmark too.
   */
  readonly #targets: Story['targets']
  readonly #changes: readonly RevisionInfo[]
  readonly #onProgress: (share: number) => void
  /** What was written, to see what it needs. */
  readonly #written: string[] = []
  /**
   * Index into #changes, 0 or 1.
   */
  #turn = 0
  /**
   * Shared by the stories of all parts, so that a number given out in a header does not come again
   * in a note. It is raised before use: the first one is 900001.
   */
  #lastNumber = FIRST_NUMBER
  #done = 0

  static async open(
    oldBytes: ReadonlyBytes,
    newBytes: ReadonlyBytes,
    change: RevisionInfo,
    onProgress: (share: number) => void,
  ): Promise<VersionPair> {
    const [oldPackage, newPackage] = [await openDocument(oldBytes), await openDocument(newBytes)]
    const [old, now] = [new PackageParts(oldPackage.zip), new PackageParts(newPackage.zip)]
    // The names come first, since both the old styles and the old text are translated with them
    // before anything is compared.
    const names = await OldNames.read(old.editor, now.editor)
    const looksOf = async ({ zip }: PackageParts, translated: (xml: string) => string): Promise<StyleLooks> =>
      new StyleLooks(translated((await zip.text(STYLES)) ?? ''), (await zip.text(THEME_PART_PATH)) ?? '')
    const looks = [await looksOf(old, xml => names.translatedStyles(xml)), await looksOf(now, xml => xml)] as const
    // The old text is tidied and then translated, the new one just tidied. From here on, both can
    // be compared by the same style names.
    const oldVersion = await readVersion(old, oldPackage, looks[0], xml => names.translated(tidied(xml)))
    return new VersionPair(oldVersion, await readVersion(now, newPackage, looks[1], tidied), names, change, onProgress)
  }

  private constructor(old: Version, now: Version, names: OldNames, change: RevisionInfo, onProgress: (share: number) => void) {
    this.#old = old
    this.#now = now
    this.#names = names
    this.#parts = new OldParts(old.parts, now.parts)
    this.#sections = new Sections(joinXml(old.body), joinXml(now.body), change)
    this.#notes = new Notes(old.notes, now.notes)
    this.#bookmarks = bookmarksOf(now)
    const known = bookmarksOf(old)
    // An instruction such as HYPERLINK \l "intro" is split at white space and quotes into
    // HYPERLINK, \l, intro and an empty word. Those that are no bookmark of the old version drop
    // out in the next step.
    const told = [old, now].flatMap(({ main }) => instructionOf(withPlainFields(main)).split(/[\s"]+/))
    this.#targets = new Map(told.flatMap(word => (known.has(word) ? [[word, this.#bookmarks.has(word) ? 'both' : 'old']] : [])))
    this.#changes = [change, earlier(change)]
    this.#onProgress = onProgress
  }

  async merged(): Promise<Comparison> {
    const { parts, mainPath, main } = this.#now
    const references = await this.#parts.referencesOf(this.#old.mainPath, mainPath)
    const body = this.#mergedBody(this.#story(references))
    await this.#mergeHeaders()
    // Endnotes continue with the text that the footnotes returned, so the numbers of both kinds
    // end up in the body. The body has to be merged before, because its story reports to #notes
    // which notes meet.
    const numbered = await this.#mergeNotes(await this.#mergeNotes(body, 'footnote'), 'endnote')
    parts.editor.write(mainPath, withNamespacesOf(this.#old.main, withBody(main, numbered)))
    await references.finish()
    await this.#parts.finish(xml => this.#names.translated(withContent(tidied(xml), joinXml(childrenOf(xml)))))
    await this.#emptyOldHeaders()
    // Has to follow the last addition to #written, or names used in a header or note would be
    // missed.
    await this.#names.finish([body, ...this.#written], mainPath)
    // Whoever gets the result decides about its changes, which no protection may forbid.
    if (parts.editor.has(SETTINGS)) await parts.editor.change(SETTINGS, xml => withoutElements(xml, 'w:documentProtection'))
    // Up to here the edits are held by the editor. The steps below work on the zip itself and need
    // them applied.
    applyPlan(parts.zip, parts.editor.toPlan())
    await dropOutdatedParts(parts.zip)
    await uniqueRevisionIds(parts.zip, mainPath)
    return {
      bytes: await parts.zip.write(),
      isSame: ![body, ...this.#written].some(xml => TRACKED.test(xml)),
      hadChanges: [this.#old, this.#now].some(({ stored }) => TRACKED.test(stored)),
    }
  }

  #mergedBody(story: Story): string {
    const isLast = ({ name }: XmlChild): boolean => name === 'w:sectPr'
    const [old, now] = withContentsAlike(this.#old.body, this.#now.body)
    const [oldSection, newSection] = [old.findLast(isLast)?.xml, now.findLast(isLast)?.xml]
    const [oldBlocks, newBlocks] = [old, now].map(children => children.filter(child => !isLast(child)))
    // The closing section is kept out of the blocks and put back at the end. If just the new
    // version has one, it stays as it is; if just the old one has, none is written.
    const section = newSection !== undefined && oldSection !== undefined ? story.section(newSection, oldSection) : (newSection ?? '')
    return mergedBlocks(oldBlocks!, newBlocks!, story) + section
  }

  /** Those that both versions show in the same place, and new ones. */
  async #mergeHeaders(): Promise<void> {
    const { editor } = this.#now.parts
    for (const { old, now } of this.#sections.compared.values()) {
      const newPath = await partOf(this.#now, now)
      // Entries without a header in the new version are left to #emptyOldHeaders.
      if (newPath === undefined || !editor.has(newPath)) continue
      const oldPath = await partOf(this.#old, old)
      const [oldXml, newXml] = [await this.#old.textOf(oldPath), await this.#now.textOf(newPath)]
      const references = await this.#parts.referencesOf(oldPath, newPath)
      const [before, after] = [childrenOf(oldXml), childrenOf(newXml)]
      // A header that the old version lacks reads as an empty text. The emptied new blocks then
      // stand in for it, so there is a counterpart for what was added.
      const content = mergedBlocks(before.length > 0 ? before : emptied(after), after, this.#story(references))
      await references.finish()
      editor.write(newPath, withNamespacesOf(oldXml, withContent(newXml, content)))
      this.#written.push(content)
    }
  }

  /** The text of headers that the new version has no more was deleted. */
  async #emptyOldHeaders(): Promise<void> {
    const { editor } = this.#now.parts
    for (const { old, now } of this.#sections.compared.values()) {
      // The reverse of #mergeHeaders: an entry counts here if it has no new header.
      const oldPath = now === undefined ? await partOf(this.#old, old) : undefined
      if (oldPath === undefined) continue
      const path = this.#parts.takeOver(oldPath)
      const xml = await editor.readText(path)
      // The text is read from the package of the new version, so there is no old part whose
      // references would need a counterpart.
      const story = this.#story(await this.#parts.referencesOf(undefined, path))
      const content = mergedBlocks(childrenOf(xml), emptied(childrenOf(xml)), story)
      editor.write(path, withContent(xml, content))
      this.#written.push(content)
    }
  }

  /** Answers the text with the numbers of its notes. */
  async #mergeNotes(text: string, kind: NoteKind): Promise<string> {
    const path = NOTE_PART_PATH[kind]
    const { mainPath, parts, notes } = this.#now
    const compared = this.#notes.compared(kind)
    if (compared.length === 0) return text
    const references = await this.#parts.referencesOf(this.#old.parts.editor.has(path) ? path : undefined, path)
    const story = this.#story(references)
    const contents = new Map(
      compared.map(({ id, old = '', now = '' }) => {
        // A note may be missing on either side and then reads as empty. The emptied blocks of the
        // other side take its place, which makes the whole note inserted or deleted.
        const [before, after] = [splitXmlChildren(old), splitXmlChildren(now)]
        return [id, mergedBlocks(before.length > 0 ? before : emptied(after), after.length > 0 ? after : emptied(before), story)]
      }),
    )
    await references.finish()
    this.#written.push(...contents.values())
    // Asked before the part is written below. Without a part of its own, the new version starts
    // from the notes of the old one, and the package must also get a relationship and a content
    // type for it.
    const isNew = !parts.editor.has(path)
    const merged = withNotes(isNew ? this.#old.notes[kind] : notes[kind], kind, contents, text)
    parts.editor.write(path, withNamespacesOf(this.#old.notes[kind], merged.part))
    if (isNew) {
      await parts.editor.relate(mainPath, `${kind}s`, path)
      await parts.editor.addContentTypes({ [path]: `${NOTE_TYPE}${kind}s+xml` })
    }
    return merged.text
  }

  /**
   * A story belongs to one part, because references differ from part to part. Counters, vocabulary
   * and notes are those of the pair.
   */
  #story(references: References): Story {
    const newNumber = (): number => ++this.#lastNumber
    // An arrow function, since inside of the getter below "this" would be the story and not the
    // pair. The getter looks the change up at each access, so it follows #turn.
    const changeNow = (): RevisionInfo => this.#changes[this.#turn]!
    return {
      get change() {
        return changeNow()
      },
      // Equal names settle it without a look at the styles; different names still count as the
      // same line if they look alike.
      isSameLine: (now, old) => now === old || this.#now.looks.ofLine(now) === this.#old.looks.ofLine(old),
      isSameText: (now, old, lines) =>
        (now === old && lines.now === lines.old) || this.#now.looks.ofText(now, lines.now) === this.#old.looks.ofText(old, lines.old),
      endLine: () => {
        // Goes 0, 1, 0 and so on, so changes in neighbouring lines carry times two minutes apart.
        this.#turn = 1 - this.#turn
      },
      vocabulary: this.#vocabulary,
      targets: this.#targets,
      // For comparing alone: numbers that say nothing about the content are taken out, and
      // references and notes get names that fit both versions.
      identity: (xml, isOld) => withoutOwnNumbers(this.#notes.named(references.named(xml, isOld), isOld)),
      // For old content that goes into the result: its references, notes and own numbers are
      // replaced by ones that fit the new package.
      adopted: xml => withNewNumbers(this.#notes.adopted(references.adopted(xml)), this.#bookmarks, newNumber),
      met: (old, now) => this.#notes.met(old, now),
      section: (now, old) => this.#sections.merged(now, old, id => references.newIdOf(id)),
      newNumber,
      done: length => {
        this.#done += length
        // Headers and notes count as done too, while the total is the length of the main text
        // alone. With 1200 done of 1000, the share stays at 1.
        this.#onProgress(Math.min(1, this.#done / this.#now.main.length))
      },
    }
  }
}

async function readVersion(
  parts: PackageParts,
  { mainPath, documentXml }: { mainPath: string; documentXml: string },
  looks: StyleLooks,
  read: (xml: string) => string,
): Promise<Version> {
  const { editor } = parts
  // Notes and headers go through the same reading as the main part, so all texts of a version are
  // comparable with those of the other.
  const textOf = async (path: string | undefined): Promise<string> =>
    path !== undefined && editor.has(path) ? read(await editor.readText(path)) : ''
  const main = read(documentXml)
  const notes = { footnote: await textOf(NOTE_PART_PATH.footnote), endnote: await textOf(NOTE_PART_PATH.endnote) }
  return { parts, mainPath, stored: documentXml, main, body: bodyOf(main), notes, looks, textOf }
}

function bookmarksOf({ main }: Version): ReadonlySet<string | undefined> {
  return new Set(startTags(main, 'w:bookmarkStart').map(tag => rawAttr(tag, 'w:name')))
}

/** Programs put a control around the table of contents, or its title alone, or neither. The lines are the same without it. */
function withContentsAlike(old: readonly XmlChild[], now: readonly XmlChild[]): [readonly XmlChild[], readonly XmlChild[]] {
  const isContents = ({ name, xml }: XmlChild): boolean => name === 'w:sdt' && /<w:docPartGallery\s[^<>]*"Table of Contents"/.test(xml)
  // Tells for each such control whether the field of the table is inside: "true" around the whole
  // table, "false" around the title alone, empty without a control. If both versions give the
  // same, the controls stay.
  const reachOf = (body: readonly XmlChild[]): string =>
    body.flatMap(child => (isContents(child) ? [instructionOf(withPlainFields(child.xml)).includes('TOC')] : [])).join()
  if (reachOf(old) === reachOf(now)) return [old, now]
  const plain = (body: readonly XmlChild[]): XmlChild[] =>
    body.flatMap(child => {
      // A control without content is kept as it is.
      const content = isContents(child) ? splitElement(child.xml, 'w:sdt')?.children.find(({ name }) => name === 'w:sdtContent') : undefined
      return content ? splitXmlChildren(contentOf(content.xml)) : [child]
    })
  return [plain(old), plain(now)]
}

/** That a relationship of the main part leads to. */
async function partOf({ parts, mainPath }: Version, id: string | undefined): Promise<string | undefined> {
  const found = id === undefined ? undefined : (await parts.editor.relationshipsOf(mainPath)).find(one => one.id === id)
  return found && parts.editor.partAt(mainPath, found.target)
}

function earlier({ date, ...change }: RevisionInfo): RevisionInfo {
  // A change without a date stays without one. Otherwise 10:01:00Z becomes 09:59:00.000Z, and the
  // fraction is cut off to give 09:59:00Z. The date must be one that Date.parse understands, as
  // toISOString throws on an invalid one.
  return { ...change, ...(date && { date: new Date(Date.parse(date) - TWO_MINUTES_MS).toISOString().replace(/\.\d+/, '') }) }
}
