// A whole update without any, for a development run: DOVETRAIL_FAKE_UPDATE names the version.

import type { AppWindow } from '../../runtime/types'
import type { UpdateActions, UpdateBox } from './update-box'

const SHOWN_AFTER_MS = 1_500
const STEP_MS = 100
const STEP_PERCENT = 4

/** Answers what a check by hand does. */
export function initFakeUpdate(box: UpdateBox, window: () => AppWindow | undefined, version: string, currentVersion: string) {
  let timer: ReturnType<typeof setInterval> | undefined
  const end = (): void => {
    clearInterval(timer)
    box.close()
  }
  const actions: UpdateActions = {
    download: () => {
      let percent = 0
      clearInterval(timer)
      timer = setInterval(() => {
        percent += STEP_PERCENT
        box.change({ phase: percent < 100 ? 'downloading' : 'downloaded', percent })
        if (percent >= 100) clearInterval(timer)
      }, STEP_MS)
    },
    install: () => {
      console.info('[updater] [fake] install requested')
      end()
    },
    later: end,
    openDownload: () => console.info('[updater] [fake] open download page requested'),
  }
  const show = async (): Promise<boolean> => {
    box.show(window(), actions, { phase: 'available', version, currentVersion, percent: 0 })
    return true
  }
  setTimeout(() => void show(), SHOWN_AFTER_MS)
  return show
}
