// The program as a process: its place on the disk, its one running copy, and its end.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Beginning } from './begin'
import { findFolders } from './folders'
import type { Screen } from './screen'
import { emitter } from './signal'
import { ENGLISH, type RuntimeTexts } from './texts'
import type { Program, SecondStart, Signal } from './types'

export interface OwnProgram extends Program {
  readonly texts: RuntimeTexts
}

/** After its end, whatever still holds the process open has this long to finish. */
const LAST_WORK_MS = 1_000

const SIGNALS = { SIGHUP: 1, SIGINT: 2, SIGTERM: 15 } as const

export function createProgram(
  screen: Screen,
  { isPackaged, userData, lock, launch: { resources, firstWindowSize } }: Beginning,
): OwnProgram {
  const questions: (() => Promise<boolean>)[] = []
  const quitting = emitter()
  const commandLine = process.argv.slice(2)
  const workingFolder = process.cwd()
  const manifest = JSON.parse(readFileSync(join(resources, '..', '..', 'package.json'), 'utf8')) as Record<string, unknown>
  let texts = ENGLISH
  let isQuitting = false

  const mayQuit = async (): Promise<boolean> => {
    for (const question of questions) if (!(await question())) return false
    return true
  }

  const quit = async (): Promise<void> => {
    // While the questions are being answered, a second wish to quit changes nothing.
    if (isQuitting) return
    isQuitting = true
    try {
      isQuitting = await mayQuit()
    } catch (error) {
      isQuitting = false
      throw error
    }
    if (!isQuitting) return
    lock.refuse()
    quitting.emit()
    await screen.end()
    lock.release()
    setTimeout(() => process.exit(), LAST_WORK_MS).unref()
  }

  /** Nobody is left to ask. */
  const endNow = (exitCode: number): void => {
    quitting.emit()
    lock.release()
    process.exit(exitCode)
  }

  return {
    isPackaged,
    version: String(manifest.version),
    manifest,
    windowSize: firstWindowSize,
    commandLine,
    workingFolder,
    folders: findFolders(resources, userData),
    get texts() {
      return texts
    },
    setTexts: given => void (texts = given),
    async start() {
      for (const [signal, number] of Object.entries(SIGNALS)) {
        process.once(signal, () => endNow(128 + number))
      }
      screen.lost.listen(reason => {
        console.error(reason)
        endNow(1)
      })
      screen.start()
    },
    takeLock: data => lock.take({ commandLine, workingFolder, data } satisfies SecondStart),
    secondStart: lock.received as Signal<SecondStart>,
    askBeforeQuit: question => void questions.unshift(question),
    quitting,
    allWindowsClosed: screen.allWindowsClosed,
    quit,
    diagnose: () => screen.diagnose(),
  }
}
