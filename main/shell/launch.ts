// The start of the program, up to its first window; and what a second start hands over to the first.

import { existsSync } from 'node:fs'
import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { isStateFileDamaged, writeAppSettings } from '../files'
import { KNOWN_UNSUPPORTED_DOC_RE, OPENABLE_DOC_RE } from './channels'
import { openFiles } from './documents/several-files'
import { rememberThisCopy, takeLockFromStaleCopy } from './development'
import type { Shell } from './shell'
import { runtimeTexts, tm } from './texts'

/** What a start that finds the program running hands over to it. */
interface Launched {
  launchPath?: string
  /** Of several documents, all but the first. */
  otherPaths?: readonly string[]
}

/** As much as a short document. */
const TRIAL_BYTES = 100_000

/** False when another copy runs already: it has been told, and this one has nothing left to do. */
export async function launch(shell: Shell): Promise<boolean> {
  const { program } = shell.runtime
  const [launchPath, ...otherPaths] = documentsOfCommandLine(program.commandLine, program.workingFolder)
  const launched: Launched = { launchPath, ...(otherPaths.length > 0 && { otherPaths }) }
  const isFirst = (await program.takeLock(launched)) || (!program.isPackaged && (await takeLockFromStaleCopy(program, launched)))
  if (!isFirst) return false
  if (!program.isPackaged) rememberThisCopy(program)

  // Later starts wait for the first window, and for one another.
  let last = openFirstWindow(shell, launched)
  program.secondStart.listen(({ data }) => {
    last = last.then(() => showLaunched(shell, data as Launched)).catch(error => console.error('[shell] a second start failed:', error))
  })
  await last
  return true
}

/**
 * The documents that the program is asked for, as absolute paths. One that cannot be opened is answered too when there is no better one, so
 * that the user is told.
 */
export function documentsOfCommandLine(words: readonly string[], workingFolder: string): string[] {
  const paths = words.filter(word => word !== '' && !word.startsWith('-')).map(word => resolve(workingFolder, pathIn(word)))
  const existing = paths.filter(path => existsSync(path))
  const openable = existing.filter(path => OPENABLE_DOC_RE.test(path))
  const other = existing.find(path => KNOWN_UNSUPPORTED_DOC_RE.test(path)) ?? paths[0]
  return openable.length > 0 || other === undefined ? openable : [other]
}

/** Some file managers name files by their addresses. */
function pathIn(word: string): string {
  try {
    return word.startsWith('file://') ? fileURLToPath(word) : word
  } catch {
    return word
  }
}

async function openFirstWindow(shell: Shell, { launchPath, otherPaths = [] }: Launched): Promise<void> {
  const { settings, runtime } = shell
  const isDamaged = isStateFileDamaged(settings.path)
  runtime.program.setTexts(runtimeTexts(settings.currentLang()))
  await runtime.program.start()
  // The browser takes a while to open the window.
  if (launchPath) shell.firstDocument.prepare(launchPath)
  runtime.desktop.setColorScheme(settings.currentTheme())
  await shell.createShellWindow()
  if (isDamaged) setDamagedSettingsAside(shell)
  if (!launchPath || !(await shell.firstDocument.open(launchPath))) await shell.openFirstPage()
  if (launchPath && otherPaths.length > 0) await openFiles(shell, [launchPath, ...otherPaths])
  await tellUnusableFolder(shell)
}

async function showLaunched(shell: Shell, { launchPath, otherPaths = [] }: Launched): Promise<void> {
  await shell.revealShellWindow()
  await shell.questionsAnswered()
  const show = async (): Promise<void> => {
    if (!launchPath || !(await openFiles(shell, [launchPath, ...otherPaths]))) shell.openHomeTab()
  }
  await (shell.window ? shell.window.lead(show) : show())
}

/** The documents are safe, but nothing else is kept. */
async function tellUnusableFolder({ runtime, messages }: Shell): Promise<void> {
  const { userData } = runtime.program.folders
  const trial = join(userData, `trial-${process.pid}`)
  try {
    await mkdir(userData, { recursive: true })
    await writeFile(trial, Buffer.alloc(TRIAL_BYTES))
  } catch (error) {
    console.error('[shell] nothing can be written to', userData, error)
    messages.showAppWarning(tm('errOwnFolder'), tm('ownFolderDetail', { path: userData }))
  }
  await rm(trial, { force: true }).catch(() => undefined)
}

/** Writing keeps the damaged file beside the new one. */
function setDamagedSettingsAside({ settings, messages }: Shell): void {
  try {
    writeAppSettings(settings.path, {})
    messages.showAppWarning(tm('errSettingsDamaged'), tm('settingsKept', { path: `${settings.path}.damaged` }))
  } catch (error) {
    messages.showErrorDialog(tm('errSettingsDamaged'), error)
  }
}
