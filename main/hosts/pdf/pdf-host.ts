// The host of the PDF editor, as the shell sees it.

import { userInfo } from 'node:os'
import { parse } from 'node:path'
import { forReading, list, oneOf, text, wholeNumber, type Check } from '../../../common'
import { answerPages, checked } from '../../../runtime/channel-table'
import { writeFileAtomic } from '../../files'
import { OpenFiles, PageRecords, editorTab, hasUnsavedWork, mayClose, printPdf } from '../shared'
import type { EditorHost, EditorShell } from '../../shell'
import type { OfficeFormat } from '../../pdf/convert'
import type { PdfSaveRequest } from '../../pdf/edit/channels'
import { PDF, type SignatureData } from './channels'
import type { PdfContext, PdfParts, PdfView } from './context'
import { PROGRAMS, PdfExports } from './export'
import { openFile } from './open-file'
import { ANSWERS_ABOUT_CONTENT, pageContent, serveFonts } from './page-content'
import { changePages, exportPictures, fileParts, insertPages, makePdf, newPdf, pageChange, pageInsertion, splitIntoFiles } from './pages'
import { buildPdfMenu } from './pdf-menu'
import { pickPicture } from './pictures'
import { answerScans } from './read-scan'
import { keepUnsaved } from './recovery-copy'
import { makePrintable, savePdfFile, savePdfFileAs } from './save-file'
import { Signatures } from './signatures'

/**
 * The formats come from the table that the menu is built from, so a page can ask for exactly those
 * the menu offers.
 */
const officeFormat = oneOf(...(Object.keys(PROGRAMS) as OfficeFormat[]))

/**
 * One context is shared by all pages of the host. Requests and fonts are answered through its
 * records of views, so they are set up once here, and openView only has to add its page to those
 * records.
 */
export function createPdfHost(shell: EditorShell, parts: PdfParts): EditorHost {
  const { userData } = shell.runtime.program.folders
  const files = new OpenFiles(shell, 'pdf')
  const context: PdfContext = {
    ...parts,
    // An empty profile name counts as none and gives way to the system's user name, which may be
    // empty too.
    profileName: async () => (await parts.profileName()) || systemName(),
    shell,
    views: new PageRecords(),
    files,
  }
  const exports = new PdfExports(context)
  answerRequests(context, new Signatures(userData), exports)
  serveFonts(shell.runtime.schemes, context.views)
  return {
    kind: 'pdf',
    page: () => editorTab('pdf', PDF),

    openView(window, document) {
      const page = window.addView(this.page())
      // `view` is declared only below, so this function must not run before openView has got that
      // far. Called later, it sees the bytes the view has at that moment.
      const content = pageContent(() => ({ pdf: view.bytes && forReading(view.bytes), fonts: context.fonts }))
      const file = files.ofPage(page, document)
      const view: PdfView = {
        page,
        file,
        // The path is asked of the file each time, so it follows a rename or a save under another
        // name. A file without a path gives an empty string.
        get path() {
          return file.path ?? ''
        },
        hasSaved: false,
        content,
      }
      context.views.add(page, view)
      // The content belongs to the page and must not outlive it.
      page.destroyed.listen(() => content.close())
      return page
    },

    isUnsaved: page => hasUnsavedWork(page, () => context.views.of(page).file.isUnsaved),
    showsOldFile: page => context.views.of(page).file.isOld(),
    async askBeforeClose(page) {
      const { file } = context.views.of(page)
      // The closing goes on only if this allows it. The state is passed as a function, so that it
      // can be looked at again after the user has answered.
      return mayClose(shell.runtime.dialogs, page, {
        isUnsaved: () => file.isUnsaved,
        giveUp: () => file.giveUp(),
        leave: () => file.leave(),
      })
    },

    fileRenamed(page, oldPath, newPath) {
      context.views.of(page).file.renamed(page, oldPath, newPath)
    },

    // The keyboard is the user's again when he has chosen the place, long before the file is there.
    menu: page => buildPdfMenu(shell, page, format => new Promise(asked => void exports.exportAs(format, context.views.of(page), asked))),
    async teardown(page) {
      await context.views.of(page).file.close()
    },

    async createBlankFile(path) {
      // What writes PDF files is large, and who only reads needs nothing of it.
      const { createBlankPdf } = await import('../../pdf/edit')
      // The path is noted as untitled only once the file exists, so a failed write leaves no entry
      // behind.
      await writeFileAtomic(path, await createBlankPdf())
      files.untitled.add(path)
    },

    stop: () => files.end(),
  }
}

function answerRequests(context: PdfContext, signatures: Signatures, exports: PdfExports): void {
  const { shell, views } = context
  // Handlers get the view from the host's own records, with the arguments the page sent behind it.
  // `checked` runs one check per argument, in the same order, before the handler, so a malformed
  // request throws and nothing is started.
  answerPages(shell.runtime.channels, PDF, views, {
    readFile: view => openFile(context, view),
    readChanged({ bytes }) {
      if (!bytes) throw new Error('pdf: no document is open')
      return forReading(bytes)
    },
    save: checked([saveRequest], (view, request) => savePdfFile(context, view, request)),
    saveAs: checked([saveRequest], (view, request) => savePdfFileAs(context, view, request)),
    keepUnsaved: checked([text], (view, changes) => keepUnsaved(view, changes)),
    nameUntitled: checked([text], ({ file }, words) => file.nameAfter(words)),
    readUserName: async () => context.profileName(),
    exportAs: checked([officeFormat], (view, format) => exports.exportAs(format, view)),
    print: checked([saveRequest], (view, request) =>
      printPdf(shell, view.page, parse(view.path).name, task => makePrintable(context, view, request, task)),
    ),
    insertPages: checked([pageInsertion], (view, insertion) => insertPages(context, view, insertion)),
    changePages: checked([saveRequest, pageChange], (view, request, change) => changePages(context, view, request, change)),
    makePdf: checked([saveRequest, newPdf], (view, request, wanted) => makePdf(context, view, request, wanted)),
    splitPdf: checked([saveRequest, fileParts], (view, request, parts) => splitIntoFiles(context, view, request, parts)),
    exportPictures: checked([saveRequest, list(wholeNumber)], (view, request, pages) => exportPictures(context, view, request, pages)),
    pickPicture: view => pickPicture(context, view),
    listSignatures: () => signatures.list(),
    // What is no signature is passed over there.
    addSignature: checked([value => value as SignatureData], (_, data) => signatures.add(data)),
    removeSignature: checked([text], (_, id) => signatures.remove(id)),
    ...ANSWERS_ABOUT_CONTENT,
    ...answerScans(shell.runtime.program.folders.resources),
    reportPassword: checked([text], (view, password) => takePassword(shell, view, password)),
    reportScanTexts: checked([list(text)], (view, texts) => void (view.scanTexts = texts)),
  })
}

/** The last password that a page has told of since its key was made. */
const waitingPasswords = new WeakMap<PdfView, { password?: string }>()
/**
 * The shortest time between two keys made for the same view.
 */
const NEXT_PASSWORD_MS = 1_000

/** To make a key holds up everybody for a twentieth of a second, so that of many passwords only the last one counts. */
function takePassword(shell: EditorShell, view: PdfView, password: string): void {
  // The view gets the password at once, whatever happens to the key, because saving and printing
  // need the latest one.
  view.password = password
  const waiting = waitingPasswords.get(view)
  // A key was made less than a second ago, so the password is only noted, over any noted before.
  // With a, b and c told in quick succession, a gets a key at once, b is overwritten, and c gets
  // its key when the second is up.
  if (waiting) return void (waiting.password = password)
  shell.documents.protectedBy(view.path, password)
  // The map and the timer share this one object, so what later calls write into it is what the
  // timer finds.
  const next: { password?: string } = {}
  waitingPasswords.set(view, next)
  setTimeout(() => {
    // The entry has to go before the call below, which would otherwise take itself for a waiting
    // one and make no key.
    waitingPasswords.delete(view)
    // The comparison is with undefined because an empty password is a password too. The call
    // starts a new wait, so a steady stream still gets one key a second at most. A page that has
    // gone needs none.
    if (next.password !== undefined && !view.page.isDestroyed) takePassword(shell, view, next.password)
  }, NEXT_PASSWORD_MS).unref()
}

function systemName(): string {
  try {
    return userInfo().username
  } catch {
    // The system knows the user by a number alone.
    return ''
  }
}

/** The lists' entries are looked at where they are applied, in a thread that may fail. */
const saveRequest: Check<PdfSaveRequest> = value => {
  const request = value as Partial<PdfSaveRequest> | null
  // The question mark covers null and undefined, which fail here with the same error as a wrong
  // shape instead of one about reading a property.
  if (typeof request?.path !== 'string' || !Array.isArray(request.markups) || !Array.isArray(request.formValues)) {
    throw new TypeError('pdf: this is no save request')
  }
  return request as PdfSaveRequest
}
