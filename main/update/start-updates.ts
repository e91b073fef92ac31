// Connects the updater with its box, the home screen's setting and the Help menu.

import { activeBrand, oneOf } from '../../common'
import { ANY_PAGE, answerPages, checked } from '../../runtime/channel-table'
import type { AppWindow, Runtime } from '../../runtime/types'
import { readAppSettings, writeAppSetting } from '../files'
import { UPDATE_SETTING, type UpdateChannel } from './channels'
import { initFakeUpdate } from './fake-update'
import { MenuCheck } from './menu-check'
import { UpdateBox } from './update-box'
import { Updater } from './updater'

export interface Updates {
  checkForUpdatesFromMenu: () => void
}

const SETTING = 'updateChannel'

/** After the first window is there. */
export function startUpdates(
  runtime: Runtime,
  settingsPath: string,
  window: () => AppWindow | undefined,
  openUrl: (url: string) => void,
): Updates {
  const { program, channels } = runtime
  const box = new UpdateBox(channels)
  const updater = new Updater({ program, window, box, openUrl })
  const fakeVersion = program.isPackaged ? undefined : process.env.DOVETRAIL_FAKE_UPDATE
  const checkNow = fakeVersion ? initFakeUpdate(box, window, fakeVersion, program.version) : () => updater.checkForUpdatesNow()
  if (!fakeVersion) void updater.start(channelIn(settingsPath))

  answerPages(channels, UPDATE_SETTING, ANY_PAGE, {
    getUpdateChannel: () => channelIn(settingsPath),
    setUpdateChannel: checked([oneOf('stable', 'beta')], (_, channel) => {
      if (channel === channelIn(settingsPath)) return
      writeAppSetting(settingsPath, SETTING, channel)
      updater.applyUpdateChannel(channel)
    }),
  })
  const menuCheck = new MenuCheck(runtime, checkNow)
  return { checkForUpdatesFromMenu: () => void menuCheck.run() }
}

function channelIn(settingsPath: string): UpdateChannel {
  const stored = readAppSettings(settingsPath)[SETTING]
  return stored === 'stable' || stored === 'beta' ? stored : activeBrand().defaultUpdateChannel
}
