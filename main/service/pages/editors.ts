// Answers the editors: the user's templates for Word documents, and what the assistant does with the service.

import { parse } from 'node:path'
import { getUiLang, recordOf, textOf } from '../../../common'
import {
  KESTRO_INPUT_MAX,
  documentId,
  draftingStartInput,
  fileTemplateId,
  fileTemplateInput,
  label,
  librarySearchInput,
  projectUuid,
  registryCheckInput,
  workToken,
} from '../../../common/service-input'
import { ANY_PAGE, answerPages } from '../../../runtime/channel-table'
import type { Page } from '../../../runtime/types'
import { KESTRO_DOCS } from '../channels'
import { chatDigest, listStructureTemplates, searchLibrary, startDrafting } from '../drafting'
import { FILE_TEMPLATES, SERVICE_TOOLS } from '../editors/channels'
import { isReadableKestroFile } from '../paths'
import { getPlaybook, keyRates, listPlaybooks, reviewTask, setFindingState } from '../playbooks'
import type { DocumentTextResult } from '../records/document-text'
import type { DraftingProgress } from '../records/drafting'
import type { FileTemplateResult } from '../records/file-templates'
import { asGiven, numberOf, shaped, taken } from '../shaped'
import type { DocumentTextOptions } from '../texts'
import { readWebPage } from '../web-reader'
import { draftFrom, nameOf, reviewFor } from './playbooks'
import { NOT_FOUND, projectQuery } from './projects'
import type { ServiceDesk } from './surroundings'

/**
 * Unlike the codes below this is a whole sentence, since it goes back as the error text and says
 * how to go on.
 */
const NOT_ALLOWED =
  'it was not read: no search has given this address and the user does not want it (it must be a public http(s) page), or many pages were read in the last minutes; go on with what you have, or ask the user'
/**
 * A missing press has no code of its own; the page sees a plain failure.
 */
const NOT_PRESSED = { ok: false, code: 'failed' } as const
const UPLOAD_FAILED = { status: 'error', code: 'failed' } as const
/**
 * Given after the user has declined a question, whereas INVALID is given before he is asked
 * anything.
 */
const NOT_WANTED = { ok: false, code: 'not-wanted' } as const
const INVALID = { ok: false, code: 'invalid', message: null } as const

/**
 * Changing, removing or choosing a default template needs a press taken at that moment. Adding the
 * tab's document takes it earlier, through beginFileTemplate, and adding from a file goes through
 * the picker's dialog instead. What succeeds is announced.
 */
export function answerTemplateRequests(desk: ServiceDesk): void {
  const { runtime, service, shell } = desk
  const { templates } = service
  /** Tells every page of a change. */
  const announced = async <Value>(result: Promise<FileTemplateResult<Value>>): Promise<FileTemplateResult<Value>> => {
    // The pages are told once the change has succeeded and before the asking page has its answer.
    // A failed change is not announced.
    const answer = await result
    if (answer.ok) desk.tellPages(FILE_TEMPLATES.events.fileTemplatesChanged, 'record')
    return answer
  }
  // Pages whose press was taken by beginFileTemplate and not used yet. Being a set, it holds a
  // page once however often it begins, and being weak, it does not keep a closed page in memory.
  const begun = new WeakSet<Page>()
  // The change comes as a function, so that nothing of it starts before the press has been
  // confirmed.
  const afterPress = async <Value>(page: Page, change: () => Promise<FileTemplateResult<Value>>): Promise<FileTemplateResult<Value>> =>
    (await page.takePress()) ? announced(change()) : NOT_PRESSED
  answerPages(runtime.channels, FILE_TEMPLATES, ANY_PAGE, {
    listFileTemplates: () => templates.listFileTemplates(),
    addFileTemplate: taken([fileTemplateInput], (page, input) =>
      announced(templates.pickFileTemplate(runtime.dialogs, page.window, getUiLang(), input)),
    ),
    // First half of adding the tab's document: the press is noted here, the page saves, then calls
    // addFileTemplateFromTab. There delete both checks the note and uses it up, so a second call
    // without a new press is turned away.
    beginFileTemplate: async page => {
      if (await page.takePress()) begun.add(page)
    },
    addFileTemplateFromTab: taken([fileTemplateInput], (page, input) =>
      begun.delete(page) ? announced(templates.addFileTemplateFromTab(shell.tabFilePath(page), input)) : NOT_PRESSED,
    ),
    updateFileTemplate: shaped(NOT_FOUND, [fileTemplateId, fileTemplateInput], (page, id, input) =>
      afterPress(page, () => templates.updateFileTemplate(id, input)),
    ),
    removeFileTemplate: shaped(NOT_FOUND, [fileTemplateId], (page, id) => afterPress(page, () => templates.removeFileTemplate(id))),
    setDefaultFileTemplate: taken([asGiven], (page, given) => {
      // Null has two meanings here. Given by the page, it asks for blank documents and goes on;
      // when the page gave something else and the shaping made null of it, the id is unusable.
      // Without the distinction a bad id would clear the default.
      const id = fileTemplateId(given)
      return given !== null && id === null ? NOT_FOUND : afterPress(page, () => templates.setDefaultFileTemplate(id))
    }),
    openFromFileTemplate: shaped(NOT_FOUND, [fileTemplateId], async (page, id) => {
      const source = templates.fileTemplatePath(id)
      const name = source && templates.storedTemplateFileName(source)
      if (!source || !name) return NOT_FOUND
      // The title is the stored name without its extension, so 'Lease.docx' opens as 'Lease'.
      const view = await shell.openNewDocument({ title: parse(name).name, source }, page)
      if (!view) return { ok: false, code: 'failed' } as const
      const project = desk.projectOf(page)
      // The new tab takes over the project of the page that asked. This has to wait for the view,
      // since the binding is made to it.
      if (project) service.tabProjects.bindTabToProject(view, project)
      return { ok: true, value: true } as const
    }),
    editFileTemplate: shaped(NOT_FOUND, [fileTemplateId], async (_, id): Promise<FileTemplateResult<true>> => {
      const path = templates.fileTemplatePath(id)
      if (!path) return NOT_FOUND
      return (await shell.openPath(path)) ? { ok: true, value: true } : { ok: false, code: 'failed' }
    }),
  })
}

/** In a tab beside that of the page, which the user may write in by now. */
async function openDraft(desk: ServiceDesk, page: Page, id: string): Promise<boolean> {
  // The document is fetched first, then the shell is asked whether a tab may open, so the answer
  // holds for the moment after the wait. False means just that no tab was opened: the draft itself
  // is finished, and startDrafting still reports it as completed.
  const opened = await desk.service.documents.openCloudDocument(id, { projectUuid: desk.projectOf(page), wanted: 'current' })
  if (opened.status !== 'opened' || !(await desk.shell.mayOpenTabFor(page))) return false
  // The place is worked out after both waits, from where the tab of the page is by then.
  return desk.shell.openPath(opened.localPath, desk.shell.placeAfter(page))
}

/**
 * What the page names is checked against its tab: files through authorizedPath, projects through
 * projectOf. Questions to the user come after the checks that can fail without him. A finding's
 * state other than 'applied' or 'dismissed' is stored as 'open'.
 */
export function answerToolRequests(desk: ServiceDesk): void {
  const { client, runtime, service, shell } = desk
  const { questions } = shell
  const { documents, projects, registry, texts } = service
  // Shared by the first reading and the retry, which differ in their options alone. The project is
  // looked up for the tab together with the file, and is set last, so the options cannot replace
  // it.
  const textOfFile = async (page: Page, path: unknown, options: DocumentTextOptions): Promise<DocumentTextResult> => {
    const file = desk.authorizedPath(page, path)
    if (file) return texts.ensureDocumentText(file, { ...options, projectUuid: service.tabProjects.projectForTab(page, file) })
    // A refusal has two forms: a path that passes isReadableKestroFile is there but not open to
    // this page, any other is reported as not found.
    return { ok: false, code: isReadableKestroFile(path) ? 'not-authorized' : 'not-found', message: null, documentId: null }
  }
  /** Whoever talks the assistant of a document into asking learns nothing of the user's other projects. */
  const ofTab =
    <Args extends readonly unknown[], Answer>(answer: (page: Page, uuid: string, ...args: Args) => Promise<Answer>) =>
    async (page: Page, uuid: string, ...args: Args): Promise<Answer | typeof NOT_FOUND> =>
      uuid === desk.projectOf(page) ? answer(page, uuid, ...args) : NOT_FOUND
  /** Under way, by token. */
  const drafts = new Map<string, AbortController>()
  answerPages(runtime.channels, SERVICE_TOOLS, ANY_PAGE, {
    // Any failure becomes null, being signed out included, so the page cannot tell the reasons
    // apart.
    documentTemplates: () => client.kestroJson('/api/office/templates').catch(() => null),
    readWebPage: taken([textOf], async (page, given) => {
      // What is read is the address that the shell returns, not the text that the page gave.
      const address = await shell.readableWebAddress(page, given)
      return address === undefined ? { ok: false, error: NOT_ALLOWED } : readWebPage(client, address)
    }),
    searchLibrary: taken([librarySearchInput], (_, input) => searchLibrary(client, input)),

    // The page takes its uuid from here and passes it to the project requests below, where ofTab
    // compares it with the tab's project again. In a tab without a project this is null, which no
    // uuid equals, so they all answer NOT_FOUND.
    tabProject: page => desk.projectOf(page),
    projectContext: shaped(
      NOT_FOUND,
      [projectUuid],
      ofTab((_, uuid) => projects.projectContext(uuid)),
    ),
    searchProject: shaped(
      NOT_FOUND,
      [projectUuid, projectQuery],
      ofTab((_, uuid, query) => projects.searchProject(uuid, query)),
    ),
    projectDocumentText: shaped(NOT_FOUND, [documentId, numberOf, numberOf], async (page, id, offset, limit) => {
      // No uuid is passed here, so the tab's project is looked up and must hold the document. A
      // limit of 0 is turned into undefined, which leaves the length to documentText, while an
      // offset of 0 is passed on as the beginning.
      const project = desk.projectOf(page)
      const isTheirs = project !== null && (await projects.holdsDocument(project, id))
      return isTheirs ? projects.documentText(id, offset, limit || undefined) : NOT_FOUND
    }),
    projectChats: shaped(
      NOT_FOUND,
      [projectUuid],
      ofTab((_, uuid) => chatDigest(client, uuid)),
    ),
    uploadToProject: taken([asGiven, asGiven, asGiven], async (page, path, folder, role) => {
      // A path that is null or undefined stands for the tab's own file, and it has to be
      // authorized like any other.
      const file = desk.authorizedPath(page, path ?? shell.tabFilePath(page))
      const project = desk.projectOf(page)
      // The question comes last, so the user is not troubled when there is no file or no project.
      // His refusal gives the same answer as a failed upload.
      if (!file || !project || !(await questions.mayAddToMatter(page, file, projects.nameOf(project) ?? ''))) return UPLOAD_FAILED
      // Folder 12 stays 12, while 0 or -3 becomes null, which means no folder.
      const folderId = numberOf(folder) > 0 ? numberOf(folder) : null
      const isThere = documents.cloudMetaFor(file)?.projectUuid === project
      const target = { projectUuid: project, folderId, role: role === 'template' ? role : 'subject' } as const
      // A file already tied to a document of this project is tried with uploadCopy; if that yields
      // nothing, or the file belongs elsewhere, it is sent as new. The folder and the role reach
      // uploadNew alone.
      const sent = (isThere && (await desk.uploadCopy(file))) || (await documents.uploadNew(file, target))
      if (sent.status === 'uploaded') {
        // Only after a success, so that a file whose upload failed is still remembered as unsent.
        service.tabProjects.forgetUnsent(file)
        desk.tellPages(KESTRO_DOCS.events.sent, { localPath: file })
      }
      return sent
    }),

    startDrafting: taken([draftingStartInput, workToken], async (page, input, token) => {
      // Progress is told to the pages at large, so the token is what lets the asking page pick out
      // its own. Without one the field is left out.
      const tell = (progress: DraftingProgress) =>
        desk.tellPages(SERVICE_TOOLS.events.draftingProgress, { ...progress, ...(token && { token }) })
      const cancelling = new AbortController()
      // Entered before the work starts, so that a cancel can find it from the beginning. The map
      // keeps one controller for a token, so tasks that run at the same time need different ones.
      if (token) drafts.set(token, cancelling)
      try {
        // The project is written after the spread and so replaces whatever the input named.
        const outcome = await startDrafting(client, { ...input, projectUuid: desk.projectOf(page) }, tell, cancelling.signal)
        return outcome.outcome === 'completed' ? { ...outcome, isOpen: await openDraft(desk, page, outcome.documentId) } : outcome
      } finally {
        // In the finally block, so that a task that threw is forgotten too.
        if (token) drafts.delete(token)
      }
    }),
    cancelDrafting: taken([workToken], (_, token) => {
      // A token whose task has ended, or that was never entered, finds no controller and nothing
      // happens.
      if (token) drafts.get(token)?.abort()
    }),
    structureTemplates: () => listStructureTemplates(client),

    documentText: taken([asGiven, asGiven], (page, path, options) =>
      textOfFile(page, path, { consent: recordOf(options).consent === true }),
    ),
    retryDocumentText: taken([asGiven], (page, path) => textOfFile(page, path, { retry: true })),
    cancelDocumentText: taken([textOf], (_, path) => texts.cancelDocumentText(path)),

    checkRegistrySubject: taken([registryCheckInput, workToken], async (page, input, token) => {
      // Checked before the question, so the user is not asked about a company whose input cannot
      // be used.
      if (!input) return INVALID
      return (await questions.mayCheckCompany(page, input.taxId)) ? registry.checkRegistrySubject(input, page, token) : NOT_WANTED
    }),
    cancelRegistryCheck: taken([workToken], (_, token) => {
      if (token) registry.cancelRegistryCheck(token)
    }),

    listPlaybooks: () => listPlaybooks(client),
    readPlaybook: taken([numberOf], (_, id) => getPlaybook(client, id)),
    reviewText: taken([asGiven], (page, input) => reviewFor(desk, page, input)),
    reviewResult: taken([numberOf], (_, taskId) => reviewTask(client, taskId)),
    draftPlaybook: taken([textOf, nameOf, value => label(value, KESTRO_INPUT_MAX.playbookSide)], async (page, text, name, side) =>
      (await questions.mayMakePlaybook(page, name)) ? draftFrom(desk, text, name, side) : NOT_WANTED,
    ),
    findingState: taken([numberOf, value => label(value, KESTRO_INPUT_MAX.ruleId), asGiven], (_, taskId, ruleId, state) =>
      setFindingState(client, taskId, ruleId, state === 'applied' || state === 'dismissed' ? state : 'open'),
    ),

    keyRates: () => keyRates(client),
  })
}
