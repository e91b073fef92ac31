// What the update box asks and is told, and the home screen's choice of a channel.

import { channelTable, form } from '../../runtime/channel-table'

export type UpdateChannel = 'stable' | 'beta'

export interface UpdateState {
  phase: 'available' | 'downloading' | 'downloaded' | 'error' | 'manual'
  version: string
  currentVersion: string
  /** How much of the download is there, from 0 to 100. */
  percent: number
  /** For the page's own language attribute. */
  lang: string
  strings: UpdateStrings
}

export interface UpdateStrings {
  title: string
  headline: string
  desc: string
  download: string
  later: string
  install: string
  downloading: string
  failed: string
  retry: string
  manualDesc: string
  openDownload: string
}

export const UPDATE_BOX = channelTable('update-box', {
  requests: {
    getState: form<() => UpdateState>(),
    download: form<() => void>(),
    /** Ends the program, and starts the new version. */
    install: form<() => void>(),
    later: form<() => void>(),
    openDownload: form<() => void>(),
  },
  events: { state: form<UpdateState>() },
})

export const UPDATE_SETTING = channelTable('update-setting', {
  requests: {
    getUpdateChannel: form<() => UpdateChannel>(),
    setUpdateChannel: form<(channel: UpdateChannel) => void>(),
  },
})
