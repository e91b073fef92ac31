// Pages never leave their address. What an editor's page wants to show in a new window goes to the system's browser.

import { WEB_AND_MAIL, safeExternalUrl, withoutAttachments } from '../../common'
import type { Desktop, Runtime } from '../../runtime/types'

const MAY_WRITE_MAIL = ['sheets', 'markdown', 'pdf']

export function openLinksOutside({ guards, desktop }: Runtime): void {
  guards.leaving.listen(({ page, url, isNewWindow }) => {
    if (!isNewWindow || page.kind === 'shell') return
    openOutside(desktop, url, MAY_WRITE_MAIL.includes(page.kind) ? WEB_AND_MAIL : undefined)
  })
}

/** Nobody waits for it. Addresses of other schemes than the allowed ones, which are those of the web, are left alone. */
export function openOutside(desktop: Desktop, url: string, allowedProtocols?: readonly string[]): void {
  const safe = safeExternalUrl(url, allowedProtocols)
  if (!safe) return
  const { protocol, href } = new URL(safe)
  desktop
    .openUrl(protocol === 'mailto:' ? withoutAttachments(href) : safe)
    .catch(error => console.warn('[shell] a link could not be opened:', error))
}
