// The address of the link at the cursor, or of the selected text.

import { useState, type FormEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, TextField } from '../../../page/ui'
import { addressOf, linkPlace, setLink } from '../editing/links'
import { DOCS_STRINGS } from '../strings'
import type { DocsDesk } from '../desk/desk'
import { CursorPopover } from './CursorPopover'

/**
 * Edits the address of one link, which is looked up once when the panel opens. A typed address
 * goes through addressOf: a usable one closes the panel and is set, another leaves it open with a
 * message. The button for removal is there only if a link was found.
 */
export function LinkPopover({ editor, actions, onClose }: DocsDesk & { onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  const [{ link }] = useState(() => linkPlace(editor.view.state))
  // The mailto prefix is hidden, in capitals or not, so that a mail address is shown bare;
  // addressOf gets it in that form on submit.
  const [address, setAddress] = useState(link?.href.replace(/^mailto:/i, '') ?? '')
  const [isRefused, setRefused] = useState(false)
  // Without an address, setLink takes the link away; both buttons end here.
  const put = (href: string | undefined): void => {
    onClose()
    actions.run(setLink(href))
  }
  const onSubmit = (event: FormEvent): void => {
    event.preventDefault()
    const href = addressOf(address)
    if (href) put(href)
    else setRefused(true)
  }
  return (
    <CursorPopover editor={editor} label={t('link')} onClose={onClose}>
      <form className="place-form" onSubmit={onSubmit}>
        <TextField
          autoFocus
          dir="ltr"
          aria-label={t('address')}
          placeholder={t('linkHint')}
          value={address}
          aria-invalid={isRefused}
          onChange={event => setAddress(event.target.value)}
        />
        {isRefused && (
          <p role="alert" data-failure="">
            {t('linkRefused')}
          </p>
        )}
        <div className="place-form-actions">
          <Button type="submit" look="primary" size="small">
            {t('apply')}
          </Button>
          {link && (
            <Button size="small" onClick={() => put(undefined)}>
              {t('removeLink')}
            </Button>
          )}
        </div>
      </form>
    </CursorPopover>
  )
}
