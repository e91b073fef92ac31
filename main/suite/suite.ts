// The one place that knows everybody: it makes the parts and connects them. What the first window does not need is loaded when it is
// first used.

import { setTimeout as wait } from 'node:timers/promises'
import { BUILD_BRAND, setDevelopmentApiBaseUrl, type EditorModule } from '../../common'
import { createRuntime } from '../../runtime'
import type { Beginning } from '../../runtime/begin'
import type { Runtime } from '../../runtime/types'
import { AI_SETTINGS, CLOUD_PROJECTS } from '../ai/channels'
import { GivenFiles, KnownFiles, extensionOf } from '../files'
import { ProjectStore, answerChatRequests, answerProjectRequests } from '../projects'
import { PROJECTS } from '../projects/channels'
import type { LegalService } from '../service'
import { SERVICE_OBJECTS } from '../service/channels'
import { UPDATE_SETTING } from '../update/channels'
import { USAGE } from '../usage/channels'
import {
  Shell,
  answerHomeRequests,
  answerNoticesRequests,
  answerTabRequests,
  installContextMenu,
  launch,
  openLinksOutside,
  tm,
} from '../shell'
import { KESTRO_NOTICES } from '../shell/help/channels'
import { HOME, PAGE, PRESSES, TABS } from '../shell/channels'
import { editorEntries } from './editors'
import { connectServices, type Services } from './services'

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
  await offerUnsavedWork(shell).catch(error => console.error('[main] unsaved documents could not be offered:', error))
  // Now that the start is over.
  shell.documents.expectNext().catch(error => console.error('[main] no page could be loaded ahead:', error))
}

/** Offers what the run before has left. */
async function offerUnsavedWork(shell: Shell): Promise<void> {
  const { findLeftWork, offerLeftWork } = await import('../hosts/shared')
  await offerLeftWork(shell, await findLeftWork(shell))
}

/** For work on one editor: `npm run dev -- --only docs`. */
function onlyEditor(isPackaged: boolean): EditorModule | undefined {
  const named = process.env.DOVETRAIL_ONLY
  return isPackaged ? undefined : (Object.keys(BUILD_BRAND.moduleNameByLang) as EditorModule[]).find(kind => kind === named)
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
    editors: editorEntries(program.folders.userData, async () => (await services).service),
    only: onlyEditor(program.isPackaged),
    projects,
    nameOfKept: path => service?.templates.storedTemplateFileName(path) ?? null,
    currentCopy: path => service?.documents.currentCopy(path, async () => (await import('../hosts/shared')).hasLeftWork(shell, path)),
    versionOfCopy: path => service?.documents.versionOfCopy(path) ?? null,
    tables: [
      HOME,
      TABS,
      PRESSES,
      PAGE,
      PROJECTS,
      AI_SETTINGS,
      CLOUD_PROJECTS,
      USAGE,
      UPDATE_SETTING,
      KESTRO_NOTICES,
      ...Object.values(SERVICE_OBJECTS),
    ],
  })
  answerHomeRequests(shell)
  answerNoticesRequests(runtime)
  answerTabRequests(shell)
  answerProjectRequests(runtime, projects)
  const given = new GivenFiles()
  answerChatRequests(runtime, projects, given, {
    pathOf: page => shell.tabOfView(page)?.filePath,
    countStored: (page, bytes) => shell.limits.countStored(page, bytes),
  })
  const services = connectServices(shell, projects, given)
  void services.then(connected => (service = connected.service))
  shell.documents.events.on('renamed', (oldPath, newPath) => void followOriginals(shell, oldPath, newPath))
  shell.events.on('comparisonWanted', paths => void compareFiles(shell, paths))
  installContextMenu(runtime)
  openLinksOutside(runtime)

  program.askBeforeQuit(() => shell.askBeforeClosing())
  program.quitting.listen(() => void shell.stopEditors())
  program.allWindowsClosed.listen(() => void program.quit())
  return { shell, services }
}

/** Also of documents that no tab shows. */
async function followOriginals(shell: Shell, oldPath: string, newPath: string): Promise<void> {
  if (extensionOf(oldPath) !== 'docx') return
  const { originalsOf } = await import('../hosts/docs')
  originalsOf(shell).renamed(oldPath, newPath)
}

async function compareFiles(shell: Shell, paths: readonly string[]): Promise<void> {
  const { compareFiles: compare } = await import('../hosts/docs')
  await compare(shell, shell.window, paths).catch(error => shell.showError(tm('errOpenFailed'), error))
}
