// Fonts that can be fetched or added, and those that the deck lacks.

import { useState } from 'react'
import { toldText } from '../../../common'
import type { SlidesApi } from '../../../bridge'
import type { FontCatalogItem } from '../../../main/hosts/slides/channels'
import { useStrings } from '../../../page/strings'
import { Button, Dialog } from '../../../page/ui'
import { MessageLine } from '../../editor'
import { SLIDES_STRINGS } from '../strings'
import { useFonts } from './use-fonts'
import './fonts.css'

/**
 * Each row shows its state from two sources: what the catalog says of the font, and the families
 * asked for in this dialog, which bridge the time until the catalog tells of the download.
 */
export function FontsDialog({ api, onClose }: { api: SlidesApi; onClose: () => void }) {
  const t = useStrings(SLIDES_STRINGS)
  const catalog = useFonts(api, asked => asked.listFontCatalog())
  // A list, since several families can be on their way at once. The updates below work on the
  // latest list, so one that ends does not undo another that has begun.
  const [fetching, setFetching] = useState<readonly string[]>([])
  const [added, setAdded] = useState<readonly string[]>([])
  const [failure, setFailure] = useState<string>()
  const get = async (family: string): Promise<void> => {
    setFetching(families => [...families, family])
    setFailure(undefined)
    // The failure is caught here, so the next line is reached either way and the button of the
    // family becomes usable again. An error without a text to show gets the general message.
    await api.downloadFont(family).catch(error => setFailure(toldText(error) ?? t('fontNotCome')))
    setFetching(families => families.filter(other => other !== family))
  }
  // The names replace those of the time before, so the line tells only of the latest files added.
  const add = async (): Promise<void> => setAdded(await api.installFonts())
  // Installed wins over everything else. Otherwise there is a button, which is disabled while the
  // host or this dialog knows of a download, so that the same family is not asked for twice from
  // here.
  const stateOf = ({ family, installed, downloading }: FontCatalogItem) => {
    if (installed) return t('fontThere')
    const isBusy = downloading || fetching.includes(family)
    return (
      <Button size="small" disabled={isBusy} onClick={() => void get(family)}>
        {t(isBusy ? 'fontComing' : 'getFont')}
      </Button>
    )
  }
  return (
    <Dialog
      title={t('fonts')}
      onClose={onClose}
      actions={
        <>
          <Button onClick={() => void add()}>{t('addFontFiles')}…</Button>
          <Button look="primary" onClick={onClose}>
            {t('close')}
          </Button>
        </>
      }
    >
      {catalog?.length === 0 && <p>{t('noFontCatalog')}</p>}
      {added.length > 0 && <p role="status">{t('fontsAdded', { names: added.join(', ') })}</p>}
      {failure !== undefined && <p role="alert">{failure}</p>}
      <ul className="font-list">
        {catalog?.map(item => (
          <li key={item.family}>
            <span style={{ fontFamily: `'${item.family}'` }}>{item.family}</span>
            {stateOf(item)}
          </li>
        ))}
      </ul>
    </Dialog>
  )
}

/** Above the slides, while the deck uses fonts that can be fetched. */
export function MissingFontsLine({ api }: { api: SlidesApi }) {
  const t = useStrings(SLIDES_STRINGS)
  // Until the list is there it counts as empty, and the line stays away.
  const missing = useFonts(api, asked => asked.listMissingFonts()) ?? []
  const [failure, setFailure] = useState<string>()
  const [isBusy, setBusy] = useState(false)
  const get = async (): Promise<void> => {
    setBusy(true)
    setFailure(undefined)
    // One after the other, over the list as it was when the button was pressed. A family that
    // fails does not stop the others; if two fail, the message of the later one stays.
    for (const family of missing) await api.downloadFont(family).catch(error => setFailure(toldText(error) ?? t('fontNotCome')))
    setBusy(false)
  }
  // Only after all hooks have run, since React needs the same ones in the same order at each
  // render.
  if (missing.length === 0) return null
  return (
    <MessageLine isFailure={failure !== undefined} button={isBusy ? undefined : { label: t('getFont'), onClick: () => void get() }}>
      {failure ?? t(isBusy ? 'fontComing' : 'missingFonts', { names: missing.join(', ') })}
    </MessageLine>
  )
}
