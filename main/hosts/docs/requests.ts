// Answers the pages of the editor.

import { readFile } from 'node:fs/promises'
import {
  ToldError,
  activeBrand,
  bytes,
  flag,
  list,
  nullable,
  number,
  optional,
  record,
  shortText,
  text,
  wholeNumber,
  type Check,
} from '../../../common'
import type { DocumentDefaults } from '../../../common/service-input'
import { answerPages, checked } from '../../../runtime/channel-table'
import { MAX_PASSWORD_LENGTH, hashDocumentPassword } from '../../files/office-encryption'
import type { DocumentPasswordHash } from '../../files/office-encryption/channels'
import type { VerticalMetrics } from '../../fonts/channels'
import { tm } from '../../shell'
import { pasteAfterPress, pickWordPicture, tFiles, titleOfDraft } from '../shared'
import { DOCS, type MenuState, type NewDocContent, type OpenReply, type PrintablePages } from './channels'
import type { DocsContext } from './context'
import { compareWithFile, comparedDocument } from './comparison'
import { writableFile, type DocsView } from './docs-view'
import { loadDocx, openWithPassword } from './opening'
import { copyImageToClipboard, readPickedImage } from './pictures'
import { chooseExport, exportPdf, pickForPdf, printOnPaper, printToPdf, saveMergedPdf } from './printing'
import { saveDocument, saveDocumentAs, saveDocumentAsNew } from './saving'
import { tDocs } from './texts'
import { writeRecoveryCopy } from './unsaved-work'

/** What other parts of the program do for the documents. */
export interface DocsHostParts {
  /** Without it the page goes by what it measures itself. */
  familyVerticalMetrics?: (family: string) => Promise<VerticalMetrics | null> | VerticalMetrics | null
  /** The user's name. */
  author?: () => Promise<string | null> | string | null
  /** How he wants new documents to look. */
  documentDefaults?: () => Promise<DocumentDefaults | null> | DocumentDefaults | null
  /** The file that all new documents begin as copies of, if he has chosen one. */
  defaultTemplate?: () => Promise<string | null>
}

const pages = record<PrintablePages>({ html: text, widthTwips: optional(number), heightTwips: optional(number) })
const menuState = record<MenuState>({ commands: list(text) as Check<MenuState['commands']>, aiSidebar: flag, darkCanvas: flag })
const hashKind = record<Omit<DocumentPasswordHash, 'hash'>>({ salt: text, spinCount: wholeNumber, algorithmSid: wholeNumber })

export function answerDocsRequests(context: DocsContext, parts: DocsHostParts): void {
  const { familyVerticalMetrics, author, documentDefaults, defaultTemplate } = parts
  const { shell } = context
  const { channels, clipboard } = shell.runtime
  /**
   * The document of the tab, or one that the user has given to this very page: one that was taken over gets to no others, also when they
   * are open in other tabs.
   */
  const givenPath = ({ page, path: own, picked }: DocsView, path: string): string => {
    if (path !== own && !picked.has(path) && !page.wasGiven(path)) throw new Error(tm('errBadArgs'))
    return path
  }

  answerPages(channels, DOCS, context.views, {
    fontMetrics: checked([shortText], (_, family) => familyVerticalMetrics?.(family) ?? null),

    author: () => author?.() ?? null,

    pendingOpen: view => openPending(context, view),
    newBlank: view => {
      if (view.path) return false
      view.stage = 'open'
      return true
    },
    documentDefaults: async () => ({ ...activeBrand().documentDefaults, ...(await documentDefaults?.()) }),
    aiContent: async view => {
      if (view.path) return null
      const content = view.versions
        ? await comparedDocument(view, view.versions, (await author?.()) ?? activeBrand().productName)
        : await beginningOf(view, defaultTemplate)
      if (content && 'document' in content) view.opened = content.document
      return content
    },
    keptWork: async view => {
      const copy = await view.file.readDraft()
      if (!copy) return null
      view.opened = copy
      return { title: titleOfDraft(view.file.draftName), document: copy }
    },
    openDocument: async view => {
      const filters = [{ name: tm('filterWord'), extensions: ['docx'] }]
      const [path] = await shell.fileDialogs.open({ title: tDocs('dlgOpenDoc'), filters })
      if (path === undefined) return null
      view.picked.add(path)
      return loadDocx(context, view, path)
    },
    openPath: checked([text], (view, path) => loadDocx(context, view, givenPath(view, path))),
    openWithPassword: checked([text, text], (view, path, password) => openWithPassword(context, view, givenPath(view, path), password)),
    setPassword: checked([nullable(text), nullable(text)], (view, path, password) => ({ ok: setPassword(view, path, password) })),
    passwordHash: checked([text, optional(hashKind)], (_, password, like) => hashDocumentPassword(password, like)),

    save: checked([text, bytes, optional(flag), optional(text)], (view, path, content, isAutosave = false, missing) =>
      saveDocument(context, view, path, { bytes: content, missing }, isAutosave),
    ),
    writeRecovery: checked([nullable(text), bytes], writeRecoveryCopy),
    saveAs: checked([shortText, bytes, nullable(text), optional(text)], (view, name, content, sourcePath, missing) =>
      saveDocumentAs(context, view, name, { bytes: content, missing }, sourcePath),
    ),
    saveAsNew: checked([shortText, bytes, optional(text)], (view, name, content, missing) =>
      saveDocumentAsNew(context, view, name, { bytes: content, missing }),
    ),
    recentFiles: () => shell.recentFiles(),

    pickImage: async () => {
      const path = await pickWordPicture(shell, tFiles('dlgInsertImage'))
      return path ? readPickedImage(path) : null
    },
    copyImage: checked([text, bytes, optional(text)], (_, dataUrl, png, meta) => copyImageToClipboard(clipboard, dataUrl, png, meta)),

    paste: ({ page }) => pasteAfterPress(page),

    compare: checked([shortText, bytes], ({ page, path }, name, document) => compareWithFile(shell, page, { name, path, bytes: document })),

    print: checked([pages, shortText], (view, printable, title) => printOnPaper(context, view, printable, title)),
    exportPdf: checked([shortText, pages, optional(text)], (view, name, printable, path) =>
      exportPdf(context, view, name, printable, path),
    ),
    pickForPdf: () => pickForPdf(shell),
    choosePdfPlace: checked([shortText], (view, name) => chooseExport(context, view, name)),
    printToPdf: checked([pages], (view, printable) => printToPdf(context, view, printable)),
    saveMergedPdf: checked([shortText, list(bytes), optional(text)], (view, name, pdfs, path) =>
      saveMergedPdf(context, view, name, pdfs, path),
    ),

    // What a page behind others brought to the front would take the letters that are meant for them.
    newWindow: checked([optional(text)], async (view, path) => {
      const document = path ? { path: givenPath(view, path) } : {}
      if (await shell.limits.mayOpenTab(view.page))
        await shell.documents.openTab('docs', document, { isBehind: !shell.isInFront(view.page) })
    }),
    listWindows: () =>
      shell
        .tabs()
        .filter(({ kind }) => kind === 'docs')
        .map(({ id, title, active }) => ({ id, title, focused: active })),
    focusWindow: checked([text], ({ page }, id) => {
      if (shell.isInFront(page)) shell.activateTab(id)
    }),

    reportMenuState: checked([menuState], (view, state) => {
      view.menuState = state
      shell.menuChanged()
    }),
  })
}

async function beginningOf({ content, model }: DocsView, defaultTemplate: DocsHostParts['defaultTemplate']): Promise<NewDocContent | null> {
  if (model) return { title: model.title, document: await readFile(model.path) }
  if (content) return content
  try {
    const template = await defaultTemplate?.()
    return template ? { document: await readFile(template) } : null
  } catch (error) {
    console.warn('[docs] a new document begins without its template:', error)
    return null
  }
}

/** The page asks again after it has been loaded anew, so nothing is taken away by the answer. */
async function openPending(context: DocsContext, view: DocsView): Promise<OpenReply> {
  if (!view.path) return null
  const reply = await loadDocx(context, view, view.path)
  if (!reply) throw new ToldError(tm('errMissing'))
  return reply
}

function setPassword(view: DocsView, path: string | null, password: string | null): boolean {
  const isPassword = password === null || (password !== '' && password.length <= MAX_PASSWORD_LENGTH)
  const file = isPassword ? writableFile(view, path) : undefined
  file?.password.ask(password)
  return file !== undefined
}
