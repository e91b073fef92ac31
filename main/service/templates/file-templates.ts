// Word documents that the user keeps as templates: on this computer, for each account its own.

import { randomUUID } from 'node:crypto'
import { statSync } from 'node:fs'
import { mkdir, stat } from 'node:fs/promises'
import { basename, join, resolve, sep } from 'node:path'
import type { Lang } from '../../../common'
import type { AppWindow, Dialogs } from '../../../runtime/types'
import { Turns, extensionOf, kestroSafeFileName, readPlainFile, writeFileAtomic } from '../../files'
import type { CloudDocuments } from '../documents'
import { KestroNotSignedInError } from '../errors'
import type {
  FileTemplateEntry,
  FileTemplateErrorCode,
  FileTemplateInput,
  FileTemplateMeta,
  FileTemplateResult,
} from '../records/file-templates'
import { FILE_TEMPLATE_MAX_BYTES, asDocument, templateBytesIssue } from './template-bytes'
import { TemplateIndex, isTemplateFile } from './template-index'

/**
 * Without dots, as both the filter of the file dialog and the comparison with extensionOf need
 * them.
 */
const TEMPLATE_EXTS = ['docx', 'dotx']
const FOLDER = 'templates'
/** Saving a template in its tab changes the file, not the record. */
const FILE_EDIT_SLACK_MS = 5000

const PICKER_LABELS = {
  ru: { title: 'Загрузить шаблон Word', filter: 'Документы и шаблоны Word' },
  pt: { title: 'Carregar modelo Word', filter: 'Documentos e modelos Word' },
  en: { title: 'Upload a Word template', filter: 'Word documents and templates' },
}

type Answer<Value> = Promise<FileTemplateResult<Value>>

/**
 * Keeps the templates of the signed-in account as files beside an index. Work that changes the
 * index goes through #answer, which queues it, reads the index from the disk and turns thrown
 * errors into codes. The two lookups that answer at once, fileTemplatePath and
 * storedTemplateFileName, read the index without waiting for a turn.
 */
export class FileTemplates {
  /** A file that is written but not yet listed looks like one that nobody needs. */
  readonly #turns = new Turns()
  /** By path. A tab may still show the file of one. */
  readonly #removed = new Map<string, FileTemplateMeta>()

  constructor(private readonly documents: CloudDocuments) {}

  listFileTemplates(): Answer<FileTemplateEntry[]> {
    // The sweep deletes files that the list does not name, so it must run within a turn: an
    // addition halfway between writing its file and listing it would lose that file.
    return this.#answer(index => {
      index.sweep()
      return { ok: true, value: index.templates.map(template => entryOf(index, withFileState(index, template))) }
    })
  }

  async pickFileTemplate(dialogs: Dialogs, window: AppWindow | undefined, lang: Lang, input: FileTemplateInput): Answer<FileTemplateEntry> {
    const { title, filter } = pickerLabels(lang)
    // The dialog is open outside any turn, so other requests go on while the user chooses. An
    // empty choice leaves path undefined and ends as canceled.
    const [path] = await dialogs.open(window, { title, filters: [{ name: filter, extensions: TEMPLATE_EXTS }] })
    return path ? this.addFileTemplateFromPath(path, input) : refused('canceled')
  }

  addFileTemplateFromPath(path: string, input: FileTemplateInput): Answer<FileTemplateEntry> {
    return this.#answer(async index => {
      const source = await readSource(path)
      // readSource gives either the bytes or an error code, and a string can only be the code.
      if (typeof source === 'string') return refused(source)
      // Throws when the list is lost, before a file is written that could not be listed; #answer
      // makes it 'failed'.
      index.demandWritable()
      const sourceName = basename(path)
      // Taken before the file is written, so the file's own time is slightly later.
      // FILE_EDIT_SLACK_MS keeps that from looking like an edit.
      const now = new Date().toISOString()
      const template: FileTemplateMeta = {
        id: randomUUID(),
        title: input.title.trim() || withoutExtension(sourceName),
        description: input.description.trim(),
        category: input.category,
        kind: input.kind,
        sourceName,
        size: source.length,
        addedAt: now,
        updatedAt: now,
      }
      await mkdir(index.folder, { recursive: true })
      // The file comes before its record. If writing the list fails, what remains is an unnamed
      // file that a later sweep removes, not a record without a file.
      await writeFileAtomic(index.filePath(template.id), source)
      // Must precede write(), which sweeps by the rows it has just stored and would delete the new
      // file.
      index.put(template)
      index.write()
      return { ok: true, value: entryOf(index, template) }
    })
  }

  /** The file that a tab shows, if it shows one. */
  async addFileTemplateFromTab(path: string | null | undefined, input: FileTemplateInput): Answer<FileTemplateEntry> {
    return path ? this.addFileTemplateFromPath(path, input) : refused('no-file')
  }

  updateFileTemplate(id: string, input: FileTemplateInput): Answer<FileTemplateEntry> {
    return this.#change(id, (index, template) => {
      // A blank title keeps the old one, but a blank description does empty the old one.
      const title = input.title.trim() || template.title
      const { category, kind } = input
      const changed = { ...template, title, description: input.description.trim(), category, kind, updatedAt: new Date().toISOString() }
      index.put(changed)
      return entryOf(index, changed)
    })
  }

  async removeFileTemplate(id: string): Answer<true> {
    return this.#change(id, (index, template) => {
      // Noted under its path before the record goes, because write() in #change then deletes the
      // file. The note lives in memory only, for as long as this object does.
      this.#removed.set(index.filePath(template.id), template)
      index.remove(id)
      return true as const
    })
  }

  /** Who goes on writing in a template that was removed, and saves it, wants it: its file would be swept away. */
  async takeBack(path: string): Promise<void> {
    // Nothing is awaited between here and taking the turn, so a listing requested right after this
    // call waits behind it and does not sweep the saved file.
    const template = this.#removed.get(path)
    if (!template) return
    this.#removed.delete(path)
    await this.#answer(index => {
      // Somebody else may have signed in.
      if (index.filePath(template.id) !== path) return refused('not-found')
      // The old row is gone, so the template returns at the end of the list. If it was the
      // default, it does not become so again.
      index.put(template)
      index.write()
      return { ok: true, value: true }
    })
  }

  /** Nothing: new documents begin blank. */
  setDefaultFileTemplate(id: string | null): Answer<string | null> {
    return this.#answer(index => {
      index.demandWritable()
      if (id !== null && !index.find(id)) return refused('not-found')
      index.defaultId = id
      index.write()
      return { ok: true, value: id }
    })
  }

  defaultFileTemplate(): Answer<string | null> {
    return this.#answer(index => ({ ok: true, value: index.defaultId }))
  }

  /** The file that new documents begin as copies of. */
  async defaultTemplatePath(): Promise<string | null> {
    const answer = await this.defaultFileTemplate()
    // A failed answer and an unset default both give null. The index is read a second time here,
    // so a template removed in between gives null as well.
    return answer.ok && answer.value ? this.fileTemplatePath(answer.value) : null
  }

  /** Nothing when the account has no such template. */
  fileTemplatePath(id: string): string | null {
    try {
      const index = this.#index()
      return index.find(id) ? index.filePath(id) : null
    } catch {
      return null
    }
  }

  /** What a tab with a template's own file is called; nothing for any other file. */
  storedTemplateFileName(path: string): string | null {
    const place = resolve(path)
    // A file at account/templates/x.docx below the cloud folder gives exactly these three pieces
    // and an empty rest. For a path outside that folder the pieces mean nothing, and the prefix
    // check in isStored rejects it.
    const [account, folder, name, ...deeper] = place.slice(this.documents.cloudFolder.length + 1).split(sep)
    const isStored = place.startsWith(this.documents.cloudFolder + sep) && account && folder === FOLDER && deeper.length === 0
    if (!isStored || !name || !isTemplateFile(name)) return null
    try {
      const index = this.#index()
      // Cuts off ".docx". Ids in the index are in lower case, while the name on the disk may not
      // be.
      const template = index.find(name.slice(0, -5).toLowerCase())
      // Comparing the whole path keeps a file of another account from getting a title out of this
      // account's list; it shows its bare file name.
      return template && index.filePath(template.id) === place ? fileNameOf(template) : name
    } catch {
      return name
    }
  }

  #index(): TemplateIndex {
    return new TemplateIndex(join(this.documents.cloudAccountRoot(), FOLDER))
  }

  #change<Value>(id: string, change: (index: TemplateIndex, template: FileTemplateMeta) => Value): Answer<Value> {
    return this.#answer(index => {
      index.demandWritable()
      const template = index.find(id)
      if (!template) return refused('not-found')
      // The change works on the index in memory and must be finished when it returns, as write()
      // follows directly. If that throws, the index object is dropped and the caller gets a code.
      const value = change(index, template)
      index.write()
      return { ok: true, value }
    })
  }

  #answer<Value>(work: (index: TemplateIndex) => FileTemplateResult<Value> | Answer<Value>): Answer<Value> {
    // One key for all accounts, so these operations run one after another. The index is built
    // inside the turn and therefore sees what the previous one wrote.
    return this.#turns.take(FOLDER, async () => {
      try {
        // The await is needed: a promise returned without it would reject outside this try, and
        // the caller would get an exception instead of a code.
        return await work(this.#index())
      } catch (error) {
        if (error instanceof KestroNotSignedInError) return refused('not-signed-in')
        console.warn('[kestro] templates:', error)
        return refused('failed')
      }
    })
  }
}

function pickerLabels(lang: Lang): { title: string; filter: string } {
  return lang === 'ru' || lang === 'pt' ? PICKER_LABELS[lang] : PICKER_LABELS.en
}

async function readSource(path: string): Promise<Uint8Array | FileTemplateErrorCode> {
  if (!TEMPLATE_EXTS.includes(extensionOf(path))) return 'not-docx'
  try {
    // Asked before reading, so that a huge file is not loaded into memory. templateBytesIssue
    // checks the length again on the bytes that were really read.
    if ((await stat(path)).size > FILE_TEMPLATE_MAX_BYTES) return 'too-large'
    const bytes = await readPlainFile(path)
    // An archive that looks right at its start can still fail to open; that is 'not-docx' and not
    // 'not-found', which is left for errors of stat and reading.
    return templateBytesIssue(bytes) ?? (await asDocument(bytes).catch(() => 'not-docx'))
  } catch (error) {
    console.warn('[kestro] the file cannot become a template:', error)
    return 'not-found'
  }
}

function entryOf(index: TemplateIndex, template: FileTemplateMeta): FileTemplateEntry {
  return { ...template, isDefault: index.defaultId === template.id }
}

function withFileState(index: TemplateIndex, template: FileTemplateMeta): FileTemplateMeta {
  const file = statSync(index.filePath(template.id), { throwIfNoEntry: false })
  if (!file) return template
  // With updatedAt at 12:00:00, a file time of 12:00:04 is no edit and 12:00:06 is one. The
  // negated form matters for a date that cannot be parsed: comparing with NaN is false, so the
  // file's own time is shown.
  const isEdited = !(file.mtimeMs <= Date.parse(template.updatedAt) + FILE_EDIT_SLACK_MS)
  return { ...template, size: file.size, updatedAt: isEdited ? file.mtime.toISOString() : template.updatedAt }
}

/** Made of the title, or of what the template was made from when the title has no usable sign. */
function fileNameOf({ title, sourceName }: FileTemplateMeta): string {
  // Needs one sign that is neither a space, a dot nor reserved in file names. "???" falls back to
  // the source name, while "Petição: final?" is kept and only tidied below.
  const name = /[^\s\\/:*?"<>|.]/.test(title) ? title : withoutExtension(sourceName)
  return kestroSafeFileName(`${name}.docx`)
}

function withoutExtension(name: string): string {
  return name.replace(/\.(docx|dotx)$/i, '')
}

function refused(code: FileTemplateErrorCode): { ok: false; code: FileTemplateErrorCode } {
  return { ok: false, code }
}
