// The one place that knows everybody: it makes the parts and connects them. What the first window does not need is loaded when it is
// first used.

import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { BUILD_BRAND, setDevelopmentApiBaseUrl, type EditorModule } from '../common'
import { createRuntime } from '../runtime'
import type { Beginning } from '../runtime/begin'
import { channelsOf } from '../runtime/channel-table'
import type { Runtime } from '../runtime/types'
import { AI_SETTINGS, CLOUD_PROJECTS } from './ai/channels'
import type { SystemFonts } from './fonts/system'
import { KnownFiles, SETTINGS_FILE_NAME, extensionOf } from './files'
import { ProjectStore, answerChatRequests, answerProjectRequests } from './projects'
import { PROJECT_CHANNELS } from './projects/channels'
import type { LegalService, ServiceShell } from './service'
import { SERVICE_OBJECTS } from './service/channels'
import { UPDATE_SETTING } from './update/channels'
import type { Usage } from './usage'
import { USAGE } from './usage/channels'
import {
  Shell,
  answerHomeRequests,
  answerNoticesRequests,
  answerTabRequests,
  installContextMenu,
  launch,
  openLinksOutside,
  openOutside,
  type EditorEntries,
} from './shell'
import { KESTRO_NOTICES } from './shell/help/channels'
import { DROP_OPEN_CHANNEL, HOME_CHANNELS, PAGE_CHANNELS, TABS_CHANNELS } from './shell/channels'
import { fetchRemoteImage, installProxy } from './web'

/** What it takes to offer unsaved documents would hold up the first page if it was loaded at the same time. */
const DRAFTS_AFTER_MS = 1_000

/** Resolves when the first window is open and unsaved documents have been offered. */
export async function startSuite(beginning: Beginning): Promise<void> {
  const runtime = createRuntime(beginning)
  if (!runtime.program.isPackaged) setDevelopmentApiBaseUrl(process.env.KESTRO_API_BASE_URL ?? '')
  const { shell, services } = connectParts(runtime)

  // Whatever fails unforeseen, the documents in the other tabs are worth more than a clean end.
  process.on('uncaughtException', error => console.error('[main] not foreseen:', error))

  const isFirst = await launch(shell)
  if (!isFirst) process.exit()
  void services.then(({ usage }) => usage.programStarted())
  await wait(DRAFTS_AFTER_MS)
  const { offerDrafts } = await import('./hosts/docs')
  const { reopenNewDocuments } = await import('./hosts/markdown')
  await offerDrafts(shell).catch(error => console.error('[main] unsaved documents could not be offered:', error))
  reopenNewDocuments(shell).catch(error => console.error('[main] unsaved notes could not be opened:', error))
}

/** For work on one editor: `npm run dev -- --only docs`. */
function onlyEditor(isPackaged: boolean): EditorModule | undefined {
  const named = process.env.DOVETRAIL_ONLY
  return isPackaged ? undefined : (Object.keys(BUILD_BRAND.moduleNameByLang) as EditorModule[]).find(kind => kind === named)
}

interface Services {
  service: LegalService
  usage: Usage
}

/** `services`: every request of every page is answered from then on. */
export function connectParts(runtime: Runtime): { shell: Shell; services: Promise<Services> } {
  const { program } = runtime
  const files = new KnownFiles(() => shell.filesExamined())
  const projects = new ProjectStore(program.folders.userData, files)
  let service: LegalService | undefined
  const shell: Shell = new Shell({
    runtime,
    files,
    editors: editors(program.folders.userData, async () => (await services).service),
    only: onlyEditor(program.isPackaged),
    projects,
    nameOfKept: path => service?.templates.storedTemplateFileName(path) ?? null,
    channels: [HOME_CHANNELS, TABS_CHANNELS, PROJECT_CHANNELS, PAGE_CHANNELS]
      .flatMap<string>(Object.values)
      .concat(
        DROP_OPEN_CHANNEL,
        channelsOf(AI_SETTINGS),
        channelsOf(CLOUD_PROJECTS),
        channelsOf(USAGE),
        channelsOf(UPDATE_SETTING),
        channelsOf(KESTRO_NOTICES),
        Object.values(SERVICE_OBJECTS).flatMap(channelsOf),
      ),
  })
  answerHomeRequests(shell)
  answerNoticesRequests(runtime)
  answerTabRequests(shell)
  answerProjectRequests(runtime, projects)
  answerChatRequests(runtime, projects, page => shell.tabOfView(page)?.filePath)
  const services = connectServices(runtime, shell, projects)
  void services.then(connected => (service = connected.service))
  installContextMenu(runtime)
  openLinksOutside(runtime)

  program.askBeforeQuit(() => shell.askBeforeClosing())
  program.quitting.listen(() => void shell.stopEditors())
  program.allWindowsClosed.listen(() => void program.quit())
  return { shell, services }
}

function editors(userData: string, legalService: () => Promise<LegalService>): EditorEntries {
  let fonts: Promise<SystemFonts> | undefined
  const installedFonts = () => {
    fonts ??= import('./fonts/system').then(({ SystemFonts, fontFolders }) => {
      const cacheFolder = join(userData, 'font-metrics')
      return new SystemFonts({ folders: fontFolders(homedir()).installed, cacheFolder })
    })
    return fonts
  }
  return {
    docs: {
      createsNew: true,
      load: async shell => {
        // They are found while the page loads.
        void installedFonts().then(found => found.prepare())
        const familyVerticalMetrics = async (family: string) => (await installedFonts()).familyVerticalMetrics(family)
        const { lawyerAuthorName, readDocumentDefaultsSetting } = await import('./service')
        return (await import('./hosts/docs')).createDocsHost(shell, {
          familyVerticalMetrics,
          author: () => lawyerAuthorName(userData),
          documentDefaults: () => readDocumentDefaultsSetting(join(userData, SETTINGS_FILE_NAME)),
          defaultTemplate: async () => (await legalService()).templates.defaultTemplatePath(),
        })
      },
    },
    sheets: {
      createsNew: true,
      load: async shell => (await import('./xlsx/host')).createSheetsHost(shell),
    },
    slides: {
      createsNew: true,
      load: async shell => {
        const installed = await installedFonts()
        // They are found while the page loads.
        void installed.prepare()
        const [{ createSlidesHost }, { FontStore, SlideFonts, fontCdnBaseUrl }, { fontFolders }] = await Promise.all([
          import('./slides/host'),
          import('./fonts'),
          import('./fonts/system'),
        ])
        const {
          isPackaged,
          folders: { temporary, resources },
        } = shell.runtime.program
        const fonts = new SlideFonts({ installed, folders: fontFolders(homedir()), temporary, resources, userData })
        const fontStore = new FontStore(fonts, { baseUrl: () => fontCdnBaseUrl(isPackaged) })
        return createSlidesHost(shell, { fonts, fontStore, fetchRemoteImage: url => fetchRemoteImage(url) })
      },
    },
    markdown: {
      createsNew: true,
      load: async shell => (await import('./hosts/markdown')).createMarkdownHost(shell),
    },
    pdf: {
      createsNew: true,
      load: async shell => {
        const profileName = async () => (await import('./service')).profileName(userData)
        return (await import('./pdf/host')).createPdfHost(shell, { profileName })
      },
    },
  }
}

/** They load while the first window opens, and are there before any page can ask. What they send waits until the proxy is known. */
async function connectServices(runtime: Runtime, shell: Shell, projects: ProjectStore): Promise<Services> {
  void installProxy(() => runtime.desktop.readProxy())
  const { answerServiceRequests, applyServerUrlSetting, grantKestroPaths } = await import('./service')
  applyServerUrlSetting(shell.settings.path)
  const service = answerServiceRequests({
    runtime,
    shell: serviceShell(shell, projects, () => service.documents),
    stateInTab: path => shell.stateInTab(path),
  })
  shell.events.on('saved', (page, path) => service.fileSaved(page, path))
  shell.events.on('shown', (page, path) => service.tabProjects.tabOpenedFile(page, path))
  shell.events.on('renamed', (oldPath, newPath) => service.documents.fileRenamed(oldPath, newPath))

  const [{ answerAiRequests, createAiHost, parseFileToText }, { answerAssistantFileRequests }] = await Promise.all([
    import('./ai'),
    import('./hosts/shared'),
  ])
  answerAssistantFileRequests(shell, {
    parseFileToText,
    attached: grantKestroPaths,
    createDocument: async (request, page) => {
      const isTable = request.type === 'xlsx' || request.type === 'csv'
      if (isTable) return (await import('./xlsx/host')).createAiWorkbook(shell, request)
      const path = shell.tabOfView(page)?.filePath ?? null
      const project = service.tabProjects.aiDocumentProject(page, path, request.project)
      return (await import('./hosts/docs')).createAiDocument(shell, { ...request, project })
    },
  })
  const { tokens } = service.account
  answerAiRequests(
    createAiHost({
      runtime,
      service: { token: () => tokens.loadToken(), refused: token => void tokens.endSession(token) },
      openUrl: url => openOutside(runtime.desktop, url),
      fetchRemoteImage: url => fetchRemoteImage(url),
    }),
  )

  const { Usage } = await import('./usage')
  const usage = new Usage(runtime, shell.settings.path)
  usage.answerRequests(address => openOutside(runtime.desktop, address))
  shell.events.on('opened', path => usage.documentOpened(extensionOf(path)))
  shell.events.on('created', extension => usage.documentCreated(extension))
  const { startUpdates } = await import('./update')
  const updates = startUpdates(
    runtime,
    shell.settings.path,
    () => shell.window,
    url => openOutside(runtime.desktop, url),
  )
  shell.events.on('updatesWanted', () => updates.checkForUpdatesFromMenu())
  return { service, usage }
}

function serviceShell(shell: Shell, projects: ProjectStore, documents: () => LegalService['documents']): ServiceShell {
  return {
    openPath: path => shell.openDocument(path),
    openNewDocument: start => shell.openTab('docs', start),
    openReportPdf: path => shell.openReport(path),
    openAsDocument: async (title, content) =>
      (await (await import('./hosts/docs')).createAiDocument(shell, { type: 'docx', title, content, layout: 'report' })).ok,
    tabFilePath: page => shell.tabOfView(page)?.filePath ?? null,
    // An editor could itself put any file into a project or star it, so only the home screen gains by that.
    isKnownPath: (path, page) =>
      shell.recent.recentPaths().includes(path) ||
      documents().cloudMetaFor(path) !== null ||
      (page.id === shell.window?.page.id && (shell.recent.starredPaths().includes(path) || projects.holdsFile(path))),
    openUrl: url => openOutside(shell.runtime.desktop, url),
    accountChanged: () => void shell.hideFiles(path => documents().isOfOtherAccount(path)),
  }
}
