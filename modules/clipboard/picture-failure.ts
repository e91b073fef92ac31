import { toldText } from '../../common'
import { textsOf } from '../../page/strings'
import { EDITOR_STRINGS } from '../editor'

/** Why a picture has not come into the document. Where nobody says more, the browser could not read it. */
export function pictureFailureText(error: unknown): string {
  console.warn('A picture was not taken.', error)
  return toldText(error) ?? textsOf(EDITOR_STRINGS)('pictureNotRead')
}
