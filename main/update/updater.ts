// Keeps an installed copy current: looks for new versions now and then, offers one in a box, downloads it when the user wants it, and
// installs it when he says so or when the program ends.

import { dirname } from 'node:path'
import { spawn } from 'node:child_process'
import { activeBrand, errorText } from '../../common'
import type { AppWindow, Program } from '../../runtime/types'
import { FeedError, readFeed, readRelease, type Feed, type Release } from './feed'
import { InstalledCopy } from './installed-copy'
import { isNewer, manualDownloadUrlFor, packageFor } from './release-files'
import type { UpdateChannel } from './channels'
import type { UpdateActions, UpdateBox } from './update-box'

const FIRST_CHECK_DELAY_MS = 15_000
const RECHECK_INTERVAL_MS = 4 * 60 * 60_000
/** From this failed download on, the box leads to the download page. */
const MANUAL_FALLBACK_AFTER = 2
const CHANNEL_FEED: Record<UpdateChannel, string> = { stable: 'latest', beta: 'beta' }
/** Every feed has it. */
const RELEASE_CHANNEL = 'latest'

export interface UpdaterParts {
  program: Program
  window: () => AppWindow | undefined
  box: UpdateBox
  openUrl: (url: string) => void
}

interface Installation {
  feed: Feed
  copy: InstalledCopy
}

const SYSTEM = { platform: process.platform, arch: process.arch }

export class Updater {
  #installation?: Installation
  #channel = RELEASE_CHANNEL
  #offered?: Release
  /** The user has put it off; he is asked again only when he looks for updates himself. */
  #dismissedVersion?: string
  #failedAttempts = 0
  #preparedVersion?: string
  /** The version whose download goes on while the box is closed. */
  #loadingVersion?: string
  #restarts = false

  constructor(private readonly parts: UpdaterParts) {}

  /** Does nothing for a copy that does not update itself. */
  async start(channel: UpdateChannel): Promise<void> {
    const { program } = this.parts
    const feed = program.isPackaged ? readFeed(program.folders.resources) : undefined
    const copy = feed && (await InstalledCopy.of(dirname(dirname(program.folders.resources))))
    if (!feed || !copy) return
    this.#installation = { feed, copy }
    this.#channel = CHANNEL_FEED[channel]
    program.quitting.listen(() => this.#programEnds(copy))
    const check = (): void => void this.#checkQuietly()
    setTimeout(check, FIRST_CHECK_DELAY_MS).unref()
    setInterval(check, RECHECK_INTERVAL_MS).unref()
    await copy.removeOldVersions().catch(error => console.warn('[updater] old versions stay:', error))
  }

  /** The versions of another channel are looked for at once. */
  applyUpdateChannel(channel: UpdateChannel): void {
    if (!this.#installation) return
    this.#channel = CHANNEL_FEED[channel]
    void this.#checkQuietly()
  }

  /** True when there is a new version, which is offered then; nothing when this copy does not update itself. */
  async checkForUpdatesNow(): Promise<boolean | undefined> {
    if (!this.#installation) return undefined
    this.#dismissedVersion = undefined
    return this.#check(this.#installation)
  }

  async #checkQuietly(): Promise<void> {
    try {
      await this.#check(this.#installation!)
    } catch (error) {
      console.warn('[updater] check failed:', errorText(error))
    }
  }

  async #check({ feed }: Installation): Promise<boolean> {
    const release = await this.#newestRelease(feed)
    if (!isNewer(release.version, this.parts.program.version)) return false
    if (release.version === this.#dismissedVersion) return true
    const isKnown = release.version === this.#offered?.version
    if (!isKnown) this.#failedAttempts = 0
    this.#offered = release
    if (!isKnown || !this.parts.box.isOpen) this.#offer(release)
    return true
  }

  /** A channel that has no release of its own gets the general ones from then on. */
  async #newestRelease(feed: Feed): Promise<Release> {
    try {
      return await readRelease(feed, this.#channel)
    } catch (error) {
      if (!(error instanceof FeedError) || error.code !== 'no-manifest' || this.#channel === RELEASE_CHANNEL) throw error
      this.#channel = RELEASE_CHANNEL
      return readRelease(feed, this.#channel)
    }
  }

  #offer(release: Release): void {
    const { box, window, program } = this.parts
    const isPrepared = release.version === this.#preparedVersion
    box.show(window(), this.#actions, {
      phase: isPrepared ? 'downloaded' : 'available',
      version: release.version,
      currentVersion: program.version,
      percent: isPrepared ? 100 : 0,
    })
  }

  readonly #actions: UpdateActions = {
    download: () => void this.#download(),
    install: () => void this.#install(),
    later: () => {
      this.#dismissedVersion = this.#offered?.version
      this.parts.box.close()
    },
    openDownload: () => {
      const { feed } = this.#installation!
      this.parts.openUrl(manualDownloadUrlFor(feed, this.#offered!, SYSTEM) ?? activeBrand().aboutSiteUrl)
    },
  }

  async #download(): Promise<void> {
    const { box } = this.parts
    const { feed, copy } = this.#installation!
    const release = this.#offered!
    box.change({ phase: 'downloading', percent: 0 })
    if (this.#loadingVersion === release.version) return
    this.#loadingVersion = release.version
    try {
      const file = packageFor(release, SYSTEM)
      if (!file) throw new Error(`version ${release.version} has no package for this system`)
      await copy.prepare(feed, release.version, file, percent => box.change({ phase: 'downloading', percent }))
      this.#preparedVersion = release.version
      this.#failedAttempts = 0
      box.change({ phase: 'downloaded', percent: 100 })
    } catch (error) {
      console.warn('[updater] download failed:', errorText(error))
      this.#failedAttempts++
      box.change({ phase: this.#failedAttempts >= MANUAL_FALLBACK_AFTER ? 'manual' : 'error' })
    } finally {
      this.#loadingVersion = undefined
    }
  }

  /** Documents that are not saved may keep the program running; the new version then waits for its end. */
  async #install(): Promise<void> {
    this.parts.box.close()
    this.#restarts = true
    await this.parts.program.quit()
    this.#restarts = false
  }

  #programEnds(copy: InstalledCopy): void {
    if (this.#preparedVersion) copy.use(this.#preparedVersion)
    if (this.#restarts) startAfterThis(copy.launcher)
  }
}

/** The new program must not find this one still running. */
function startAfterThis(launcher: string): void {
  const wait = 'while kill -0 "$0" 2>/dev/null; do sleep 0.1; done; exec "$1"'
  spawn('/bin/sh', ['-c', wait, String(process.pid), launcher], { detached: true, stdio: 'ignore' }).unref()
}
