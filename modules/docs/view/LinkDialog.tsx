import { useState, type FormEvent } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, Dialog, TextField } from '../../../page/ui'
import type { DocsEditor } from '../editing/editor'
import { addressOf, linkPlace, setLink } from '../editing/links'
import { DOCS_STRINGS } from '../strings'

export function LinkDialog({ editor, onClose }: { editor: DocsEditor; onClose: () => void }) {
  const t = useStrings(DOCS_STRINGS)
  const { link } = linkPlace(editor.view.state)
  const [address, setAddress] = useState(link?.href.replace(/^mailto:/i, '') ?? '')
  const [isRefused, setRefused] = useState(false)
  const put = (href: string | undefined): void => {
    editor.run(setLink(href))
    onClose()
  }
  const onSubmit = (event: FormEvent): void => {
    event.preventDefault()
    const href = addressOf(address)
    if (href) put(href)
    else setRefused(true)
  }
  return (
    <Dialog
      title={t('link')}
      onClose={onClose}
      actions={
        <>
          {link && <Button onClick={() => put(undefined)}>{t('removeLink')}</Button>}
          <Button onClick={onClose}>{t('cancel')}</Button>
          <Button look="primary" type="submit" form="link-form">
            {t('apply')}
          </Button>
        </>
      }
    >
      <form id="link-form" className="dialog-fields" onSubmit={onSubmit}>
        <label>
          {t('linkAddress')}
          <TextField
            autoFocus
            dir="ltr"
            value={address}
            aria-invalid={isRefused}
            aria-describedby="link-hint"
            onChange={event => setAddress(event.target.value)}
          />
        </label>
        <p id="link-hint">{isRefused ? t('linkRefused') : t('linkHint')}</p>
      </form>
    </Dialog>
  )
}
