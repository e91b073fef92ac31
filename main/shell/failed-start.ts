// Tells the user why the program has not started.

import { errorText } from '../../common'
import { tellFailedStart as showMessage } from '../../runtime'
import { type RuntimeOptions, userDataOf } from '../../runtime/begin'
import { runtimeTexts, tm } from './texts'
import { UserSettings } from './user-settings'

/** Fails when no window can be opened at all. */
export async function tellFailedStart(options: RuntimeOptions, error: unknown): Promise<void> {
  const lang = new UserSettings(userDataOf(options), '').currentLang()
  await showMessage(options, tm('errStartFailed'), errorText(error), runtimeTexts(lang))
}
