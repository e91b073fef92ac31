// When the user is asked to give the program's public source code a star: rarely, and only people who use it.

import { recordOf } from '../../common'
import { readAppSettings, writeAppSetting } from '../files'

const DAY_MS = 86_400_000
const MIN_AGE_MS = 3 * DAY_MS
const MIN_DOC_OPENS = 5
const MAX_SHOWS = 2
const RESHOW_AFTER_MS = 14 * DAY_MS
const STAR_PROMPT_KEY = 'starPrompt'

export interface StarPromptState {
  firstRunAt?: number
  docOpens?: number
  shownCount?: number
  lastShownAt?: number
  /** The user has given the star. */
  resolved: boolean
}

export interface StarPromptAnswer {
  show: boolean
  docOpens: number
}

export class StarPrompt {
  /** The first question after an update is answered by a rule of its own. */
  #isAfterUpdate = false
  /** Holds until the user has answered, also when the page asks again. */
  #granted?: StarPromptAnswer

  constructor(
    private readonly settingsPath: string,
    private readonly isForced = false,
  ) {}

  started(isUpgrade: boolean): void {
    this.#isAfterUpdate = isUpgrade
    const state = this.#read()
    if (state.firstRunAt === undefined) this.#write({ ...state, firstRunAt: Date.now() })
  }

  documentOpened(): void {
    const state = this.#read()
    if (state.resolved || (state.shownCount ?? 0) >= MAX_SHOWS) return
    this.#write({ ...state, docOpens: (state.docOpens ?? 0) + 1 })
  }

  shouldShow(): StarPromptAnswer {
    if (this.#granted) return this.#granted
    const state = this.#read()
    const docOpens = state.docOpens ?? 0
    if (this.isForced) return { show: true, docOpens }
    const isAfterUpdate = this.#isAfterUpdate
    this.#isAfterUpdate = false
    const show = (isAfterUpdate && !state.resolved && !state.shownCount) || shouldShowStarPrompt(state, Date.now())
    if (!show) return { show, docOpens }
    this.#write({ ...state, shownCount: (state.shownCount ?? 0) + 1, lastShownAt: Date.now() })
    this.#granted = { show, docOpens }
    return this.#granted
  }

  answered(answer: 'starred' | 'later'): void {
    this.#granted = undefined
    if (answer === 'starred') this.#write({ ...this.#read(), resolved: true })
  }

  #read(): StarPromptState {
    return asStarPromptState(readAppSettings(this.settingsPath)[STAR_PROMPT_KEY])
  }

  #write(state: StarPromptState): void {
    writeAppSetting(this.settingsPath, STAR_PROMPT_KEY, state)
  }
}

export function shouldShowStarPrompt(state: StarPromptState, now: number): boolean {
  const { firstRunAt, docOpens = 0, shownCount = 0, lastShownAt = 0, resolved } = state
  if (resolved || shownCount >= MAX_SHOWS) return false
  if (firstRunAt === undefined || now - firstRunAt < MIN_AGE_MS || docOpens < MIN_DOC_OPENS) return false
  return shownCount === 0 || now - lastShownAt >= RESHOW_AFTER_MS
}

/** An installation that ran before versions were remembered is known by its finished introduction. */
export function isUpgradeLaunch(lastVersion: string | undefined, version: string, isOnboardingSeen: boolean): boolean {
  return lastVersion === undefined ? isOnboardingSeen : lastVersion !== version
}

function asStarPromptState(stored: unknown): StarPromptState {
  const { firstRunAt, docOpens, shownCount, lastShownAt, resolved } = recordOf(stored)
  const counts = { firstRunAt, docOpens, shownCount, lastShownAt }
  const usable = Object.entries(counts).filter(([, value]) => Number.isFinite(value) && (value as number) >= 0)
  return { ...Object.fromEntries(usable), resolved: resolved === true }
}
