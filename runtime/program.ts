// The program as a process: its place on the disk, its one running copy, and its end.

import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { findFolders } from './folders'
import { createLock } from './lock'
import type { Screen } from './screen'
import { emitter } from './signal'
import { ENGLISH, type RuntimeTexts } from './texts'
import type { Program, SecondStart } from './types'

export interface OwnProgram extends Program {
  readonly texts: RuntimeTexts
}

/** After its end, whatever still holds the process open has this long to finish. */
const LAST_WORK_MS = 1_000

const SIGNALS = { SIGHUP: 1, SIGINT: 2, SIGTERM: 15 } as const

export function createProgram(screen: Screen, resources: string): OwnProgram {
  const questions: (() => Promise<boolean>)[] = []
  const secondStart = emitter<SecondStart>()
  const quitting = emitter()
  const lock = createLock(data => secondStart.emit(data as SecondStart))
  const commandLine = process.argv.slice(2)
  const workingFolder = process.cwd()
  let userData = ''
  let texts = ENGLISH
  let isQuitting = false

  const folders = findFolders(resources, () => {
    if (!userData) throw new Error('the user-data folder has not been chosen yet')
    return userData
  })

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
    process.exit(exitCode)
  }

  return {
    isPackaged: process.env.DOVETRAIL_DEVELOPMENT !== '1',
    version: readVersion(resources),
    commandLine,
    workingFolder,
    folders,
    setUserDataFolder: path => void (userData = path),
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
      screen.start(join(folders.userData, 'browser'))
    },
    takeLock: data => lock.take(folders.userData, { commandLine, workingFolder, data } satisfies SecondStart),
    secondStart,
    askBeforeQuit: question => void questions.push(question),
    quitting,
    allWindowsClosed: screen.allWindowsClosed,
    quit,
  }
}

function readVersion(resources: string): string {
  const { version } = JSON.parse(readFileSync(join(resources, '..', '..', 'package.json'), 'utf8')) as { version: string }
  return version
}
