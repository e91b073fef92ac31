// What the home screen asks about statistics and the request for a star.

import { channelTable, form } from '../../runtime/channel-table'

export const USAGE = channelTable('usage', {
  requests: {
    getAnalyticsEnabled: form<() => boolean>(),
    /** Fails when the choice cannot be stored, and then changes nothing. */
    setAnalyticsEnabled: form<(isEnabled: boolean) => boolean>(),
    /** Whether to ask for a star now; a yes holds until the user has answered. */
    starPromptShouldShow: form<() => { show: boolean; docOpens: number }>(),
    starPromptAction: form<(action: 'starred' | 'later') => void>(),
    openGitHubRepo: form<() => void>(),
  },
})
