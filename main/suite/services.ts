// What works behind all editors: the legal service, the assistant, the count of what is used, and updates.

import { basename } from 'node:path'
import { activeBrand } from '../../common'
import type { ToolQuestions, WebAddresses } from '../ai'
import { extensionOf, type GivenFiles } from '../files'
import type { ProjectStore } from '../projects'
import type { LegalService, ServiceShell } from '../service'
import { DOCUMENT_KINDS } from '../shell/channels'
import { openOutside, renameFile, type Shell, type TabPlace } from '../shell'
import type { Usage } from '../usage'
import { fetchRemoteImage, installProxy } from '../web'

export interface Services {
  service: LegalService
  usage: Usage
}

/** The services load while the first window opens, and are there before any page can ask. What they send waits until the proxy is known. */
export async function connectServices(shell: Shell, projects: ProjectStore, given: GivenFiles): Promise<Services> {
  void installProxy(() => shell.runtime.desktop.readProxy(activeBrand().apiBaseUrl))
  const { ToolQuestions, WebAddresses } = await import('../ai')
  const webAddresses = new WebAddresses(shell.runtime.dialogs)
  const service = await connectLegalService(shell, projects, webAddresses, new ToolQuestions(shell.runtime.dialogs))
  await connectAssistant(shell, service, webAddresses, given)
  const usage = await connectUsage(shell)
  await connectUpdates(shell)
  return { service, usage }
}

async function connectLegalService(
  shell: Shell,
  projects: ProjectStore,
  webAddresses: WebAddresses,
  questions: ToolQuestions,
): Promise<LegalService> {
  const { answerServiceRequests, applyServerUrlSetting } = await import('../service')
  applyServerUrlSetting(shell.settings.path)
  const service = answerServiceRequests({
    runtime: shell.runtime,
    shell: serviceShell(shell, projects, webAddresses, questions, () => service.documents),
    stateInTab: path => shell.documents.stateInTab(path),
    filesBeside: {
      takeInside: async (path, bytes) => (isNote(path) ? (await import('../hosts/markdown')).withPicturesInside(path, bytes) : bytes),
      putBeside: async path => (isNote(path) ? (await import('../hosts/markdown')).putPicturesBeside(path) : undefined),
    },
  })
  shell.documents.events.on('begun', (page, draftName) => service.tabProjects.documentBegun(page, draftName))
  shell.documents.events.on('saved', (page, path) => service.fileSaved(page, path))
  shell.documents.events.on('shown', (page, path) => service.tabProjects.tabOpenedFile(page, path))
  shell.documents.events.on('fileCreated', path => service.fileCreated(path))
  shell.documents.events.on('renamed', (oldPath, newPath) => service.fileRenamed(oldPath, newPath))
  return service
}

function isNote(path: string): boolean {
  return DOCUMENT_KINDS.get(extensionOf(path)) === 'markdown'
}

function serviceShell(
  shell: Shell,
  projects: ProjectStore,
  webAddresses: WebAddresses,
  questions: ToolQuestions,
  documents: () => LegalService['documents'],
): ServiceShell {
  return {
    openPath: (path, place) => shell.documents.open(path, place),
    placeAfter: page => shell.placeAfter(page),
    mayOpenTabFor: page => shell.limits.mayOpenTab(page),
    openNewDocument: async (start, asking) =>
      asking && !(await shell.limits.mayOpenTab(asking)) ? undefined : shell.documents.openTab('docs', start),
    openReportPdf: path => shell.documents.openReport(path),
    openAsDocument: async (title, content) =>
      (await (await import('../hosts/docs')).createAiDocument(shell, { type: 'docx', title, content, layout: 'report' })).ok,
    openComparison: async (old, path) =>
      (await import('../hosts/docs')).openComparison(shell, { old, now: { name: basename(path), path } }),
    tabFilePath: page => shell.tabOfView(page)?.filePath ?? null,
    saveOpen: async path => {
      const { saveThroughPage } = await import('../hosts/shared')
      for (const page of await shell.documents.unsavedPages(path)) if (!(await saveThroughPage(page))) return false
      return true
    },
    // The home screen shows these lists. An editor's page, which shows a foreign document, gains nothing by what is in them.
    isKnownPath: (path, page) =>
      page.id === shell.window?.page.id &&
      (shell.recent.recentPaths().includes(path) ||
        shell.recent.starredPaths().includes(path) ||
        documents().cloudMetaFor(path) !== null ||
        projects.holdsFile(path)),
    renameFile: (path, name) => renameFile(shell, path, name),
    openUrl: url => openOutside(shell.runtime.desktop, url),
    readableWebAddress: (page, address) => webAddresses.readable(page, address),
    questions,
    addLastQuestion: question => shell.addLastQuestion(question),
    accountChanged: () => void shell.documents.hide(path => documents().isOfOtherAccount(path)),
  }
}

async function connectAssistant(shell: Shell, service: LegalService, webAddresses: WebAddresses, given: GivenFiles): Promise<void> {
  const [
    { answerAiRequests, createAiHost, parseFileToText },
    { answerAssistantFileRequests, answerDocumentRequests },
    { grantKestroPaths },
  ] = await Promise.all([import('../ai'), import('../hosts/shared'), import('../service')])
  answerDocumentRequests(shell.runtime)
  answerAssistantFileRequests(shell, {
    parseFileToText,
    given,
    attached: grantKestroPaths,
    createDocument: async (request, page) => {
      const place = (): TabPlace => (request.isAwaited ? shell.placeAfter(page) : { isBehind: true })
      const isTable = request.type === 'xlsx' || request.type === 'csv'
      if (isTable) return (await import('../hosts/sheets')).createAiWorkbook(shell, request, place)
      const path = shell.tabOfView(page)?.filePath ?? null
      const project = service.tabProjects.aiDocumentProject(page, path, request.project)
      return (await import('../hosts/docs')).createAiDocument(
        shell,
        { ...request, project },
        {
          place,
          opened(tab) {
            if (project) service.tabProjects.bindTabToProject(tab, project.uuid)
          },
        },
      )
    },
  })
  const { tokens } = service.account
  answerAiRequests(
    createAiHost({
      runtime: shell.runtime,
      service: { token: () => tokens.loadToken(), refused: token => void tokens.endSession(token) },
      openUrl: url => openOutside(shell.runtime.desktop, url),
      webAddresses,
      fetchRemoteImage: url => fetchRemoteImage(url),
    }),
  )
}

async function connectUsage({ runtime, settings, documents }: Shell): Promise<Usage> {
  const { Usage } = await import('../usage')
  const usage = new Usage(runtime, settings.path)
  usage.answerRequests(address => openOutside(runtime.desktop, address))
  documents.events.on('opened', path => usage.documentOpened(extensionOf(path)))
  documents.events.on('created', extension => usage.documentCreated(extension))
  return usage
}

async function connectUpdates(shell: Shell): Promise<void> {
  const { startUpdates } = await import('../update')
  const updates = startUpdates(
    shell.runtime,
    shell.settings.path,
    () => shell.window,
    url => openOutside(shell.runtime.desktop, url),
  )
  shell.events.on('updatesWanted', () => updates.checkForUpdatesFromMenu())
}
