// What the program counts of its own use: statistics for its makers, and the opened documents after which it asks for a star.

import { randomUUID } from 'node:crypto'
import { release } from 'node:os'
import { activeBrand, flag, getUiLang, oneOf } from '../../common'
import { ANY_PAGE, answerPages, checked } from '../../runtime/channel-table'
import type { Runtime } from '../../runtime/types'
import { readAppSettings, writeAppSetting, writeAppSettings } from '../files'
import { NO_ANALYTICS, createAnalytics, type Analytics, type AnalyticsClient } from './analytics'
import { extractAnalyticsKeys, type AnalyticsKeys } from './analytics-keys'
import { USAGE } from './channels'
import { StarPrompt, isUpgradeLaunch } from './star-prompt'

/**
 * #rememberVersion reads this setting by its literal name, so the two must change together.
 */
const LAST_RUN_VERSION_KEY = 'lastRunVersion'

/**
 * Joins the statistics, the star prompt and the settings file they share. The program reports
 * launches and documents here, and pages reach it once answerRequests has been called.
 */
export class Usage {
  /**
   * Undefined until the choice is first needed; from then on it stands in for the stored value.
   */
  #isAllowed?: boolean
  readonly #analytics: Analytics
  readonly #starPrompt: StarPrompt

  constructor(
    private readonly runtime: Runtime,
    private readonly settingsPath: string,
  ) {
    const { isPackaged, manifest } = runtime.program
    // An unpackaged run gets no keys, so its events go to NO_ANALYTICS and no client id is made.
    const keys = isPackaged ? extractAnalyticsKeys(manifest) : undefined
    this.#analytics = keys ? this.#createAnalytics(keys) : NO_ANALYTICS
    this.#starPrompt = new StarPrompt(settingsPath, !isPackaged && Boolean(process.env.DOVETRAIL_FORCE_STAR_PROMPT))
  }

  /** After the first window is there: this writes the settings, and the user hears first when they are damaged. */
  programStarted(): void {
    this.#rememberVersion()
    this.#analytics.track('app_launch')
  }

  documentOpened(extension: string): void {
    this.#analytics.track('file_open', { ext: extension })
    // Counted whatever the user chose about statistics, since this number stays in the settings.
    this.#countDocument()
  }

  /** `kind` is its extension. */
  documentCreated(kind: string): void {
    this.#analytics.track('file_new', { kind })
    this.#countDocument()
  }

  answerRequests(openOutside: (address: string) => void): void {
    answerPages(this.runtime.channels, USAGE, ANY_PAGE, {
      getAnalyticsEnabled: () => this.#isAnalyticsEnabled(),
      setAnalyticsEnabled: checked([flag], (_, isEnabled) => this.#allowAnalytics(isEnabled)),
      // More than a question: a fresh yes is stored as one showing, unless the prompt is forced.
      starPromptShouldShow: () => this.#starPrompt.shouldShow(),
      starPromptAction: checked([oneOf('starred', 'later')], (_, answer) => this.#starPrompt.answered(answer)),
      // The page passes no address; it comes from the brand.
      openGitHubRepo: () => openOutside(activeBrand().sourceCodeUrl),
    })
  }

  /**
   * The functions are called anew for events, so a changed choice or interface language counts
   * from the next one.
   */
  #createAnalytics(keys: AnalyticsKeys): Analytics {
    const { version } = this.runtime.program
    return createAnalytics({
      keys,
      isAllowed: () => this.#isAnalyticsEnabled(),
      client: () => this.#analyticsClient(),
      // A locale such as "pt-BR" gives "BR". A bare "pt" has no region, and the event then goes
      // out without a location.
      country: () => new Intl.Locale(Intl.DateTimeFormat().resolvedOptions().locale).region,
      baseParameters: () => ({ app_version: version, platform: process.platform, os_version: release(), ui_lang: getUiLang() }),
    })
  }

  #isAnalyticsEnabled(): boolean {
    // Anything but a stored false means yes, a missing setting included.
    this.#isAllowed ??= readAppSettings(this.settingsPath).analyticsEnabled !== false
    return this.#isAllowed
  }

  #allowAnalytics(isEnabled: boolean): boolean {
    // Written before the field changes: if this throws, the choice in force stays as it was and
    // the asking page gets the failure.
    writeAppSetting(this.settingsPath, 'analyticsEnabled', isEnabled)
    this.#isAllowed = isEnabled
    return true
  }

  /**
   * createAnalytics calls this with the first event it sends and keeps the result for the run.
   */
  #analyticsClient(): AnalyticsClient {
    const introduced = (): void => writeAppSetting(this.settingsPath, 'analyticsFirstLaunchPending', false)
    const { analyticsClientId: id, analyticsFirstLaunchPending: isPending } = readAppSettings(this.settingsPath)
    // An id counts as new only while the pending mark is true. The mark is stored along with a
    // fresh id and cleared after an ok reply, so a run that ends before that introduces the same
    // id next time.
    if (typeof id === 'string' && id.trim()) return { id, isNew: isPending === true, introduced }
    const made = randomUUID()
    // When it cannot be stored, it serves this run alone.
    quietly(() => writeAppSettings(this.settingsPath, { analyticsClientId: made, analyticsFirstLaunchPending: true }))
    return { id: made, isNew: true, introduced }
  }

  /**
   * Compares the stored version with the running one before overwriting it: "1.0" stored and "1.1"
   * running is an upgrade, while nothing stored and no finished introduction is a first run.
   */
  #rememberVersion(): void {
    const { version } = this.runtime.program
    const { lastRunVersion, onboardingSeen } = readAppSettings(this.settingsPath)
    const last = typeof lastRunVersion === 'string' ? lastRunVersion : undefined
    // Wrapped apart from the version below, so that a failure of one write does not prevent the
    // other.
    quietly(() => this.#starPrompt.started(isUpgradeLaunch(last, version, onboardingSeen === true)))
    if (last !== version) quietly(() => writeAppSetting(this.settingsPath, LAST_RUN_VERSION_KEY, version))
  }

  #countDocument(): void {
    quietly(() => this.#starPrompt.documentOpened())
  }
}

/** A count that cannot be stored is lost, and nobody needs to hear of it. */
function quietly(count: () => void): void {
  // Catches what count throws while it runs; the rejection of a promise would slip past.
  try {
    count()
  } catch (error) {
    console.warn('[usage] a count could not be stored:', error)
  }
}
