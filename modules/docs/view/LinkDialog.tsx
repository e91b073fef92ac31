import { useState } from 'react'
import { useStrings } from '../../../page/strings'
import { Button, FormDialog, TextField } from '../../../page/ui'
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
  const apply = (): void => {
    const href = addressOf(address)
    if (href) put(href)
    else setRefused(true)
  }
  return (
    <FormDialog
      title={t('link')}
      cancelLabel={t('cancel')}
      submitLabel={t('apply')}
      moreActions={link && <Button onClick={() => put(undefined)}>{t('removeLink')}</Button>}
      onCancel={onClose}
      onSubmit={apply}
    >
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
    </FormDialog>
  )
}
