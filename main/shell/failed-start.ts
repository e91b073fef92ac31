// Tells the user why the program has not started.

import { SYSTEM_FAILURES, errorCode, errorText } from '../../common'
import { tellFailedStart as showMessage } from '../../runtime'
import { type RuntimeOptions, StillEndingError, userDataOf } from '../../runtime/begin'
import { failureText } from './failure-text'
import { runtimeTexts, tm } from './texts'
import { UserSettings } from './user-settings'

/** Fails when no window can be opened at all. */
export async function tellFailedStart(options: RuntimeOptions, error: unknown): Promise<void> {
  const lang = new UserSettings(userDataOf(options), '').currentLang()
  await showMessage(options, tm('errStartFailed'), reasonOf(error), runtimeTexts(lang))
}

/** Also of what nobody foresaw: there is no log that the user could find. */
function reasonOf(error: unknown): string {
  if (error instanceof StillEndingError) return tm('errStillClosing')
  return (errorCode(error) ?? '') in SYSTEM_FAILURES ? failureText(error) : errorText(error)
}
