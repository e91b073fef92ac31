// Links that lead out of the program.

import { readableAddress, safeExternalUrl } from '../../common'
import type { Texts } from '../../page/strings'
import { showMessage } from '../../page/ui'
import type { EditorKey } from './strings'

/** The program hands the address to the browser. Of one that it would not open the user is told. */
export function openLink(address: string, t: Texts<EditorKey>, allowedProtocols?: readonly string[]): void {
  if (safeExternalUrl(address, allowedProtocols)) open(address, '_blank', 'noopener')
  else showMessage(t('linkNotOpened', { address: readableAddress(address) }))
}
