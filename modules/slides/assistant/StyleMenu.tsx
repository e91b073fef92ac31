// In which style the assistant makes slides: as the others are, or one that was kept.

import { Palette } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { StyleTemplate } from '../../../main/hosts/slides/channels'
import { useStrings } from '../../../page/strings'
import { Button, MenuButton, MenuChoice, MenuItem, MenuLine } from '../../../page/ui'
import { useStore } from '../../editor'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'

interface StyleMenuProps {
  desk: SlidesDesk
  ask: (question: string) => void
}

export function StyleMenu({ desk, ask }: StyleMenuProps) {
  const t = useStrings(SLIDES_STRINGS)
  // Without a chosen style this is undefined, and the button shows the general label instead of a
  // name.
  const chosen = useStore(desk.view, snapshot => snapshot.pageStyle)
  return (
    <MenuButton
      label={t('style')}
      button={
        <Button look="quiet" size="small">
          <Palette aria-hidden />
          {chosen?.name ?? t('style')}
        </Button>
      }
    >
      <Styles desk={desk} ask={ask} />
    </MenuButton>
  )
}

/** Read anew whenever the menu opens: other decks may have kept theirs. */
function Styles({ desk: { api, view }, ask }: StyleMenuProps) {
  const t = useStrings(SLIDES_STRINGS)
  // Styles are told apart by name alone: of two with the same name, a pick gives the first. The
  // choice for any style matches none, and so sets `pageStyle` to undefined.
  const chosen = useStore(view, snapshot => snapshot.pageStyle)
  // Until the list has arrived the menu offers only the choice for any style, though one may be
  // chosen already.
  const [styles, setStyles] = useState<readonly StyleTemplate[]>([])
  // `void` keeps the promise from being returned, since React would take it for a cleanup.
  useEffect(() => void api.listStyleTemplates().then(setStyles), [api])
  return (
    <>
      <MenuChoice
        value={chosen?.name ?? ''}
        options={[{ value: '', label: t('anyStyle') }, ...styles.map(({ name }) => ({ value: name, label: name }))]}
        onPick={picked => view.change({ pageStyle: styles.find(({ name }) => name === picked) })}
      />
      <MenuLine />
      <MenuItem onPick={() => ask(t('keepStyleQuestion'))}>{t('keepStyle')}</MenuItem>
    </>
  )
}
