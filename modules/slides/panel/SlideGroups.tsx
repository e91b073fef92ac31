// What belongs to the slide itself.

import { useEffect, useState } from 'react'
import type { EditOp, LayoutEntry } from '../../../main/slides/host/channels'
import { useStrings } from '../../../page/strings'
import { Button, Checkbox, ColourField, Dropdown, Option, PanelGroup, PanelRow } from '../../../page/ui'
import { useStore } from '../../shared'
import { toggleHidden } from '../deck/slide-edits'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { SlidesDesk } from '../view/desk'
import { slidePalette } from '../view/palette'

const TRANSITIONS: [string, SlidesKey][] = [
  ['none', 'transitionNone'],
  ['fade', 'transitionFade'],
  ['push', 'transitionPush'],
  ['wipe', 'transitionWipe'],
]

export function SlideGroups({ desk: { api, editor } }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  const [layouts, setLayouts] = useState<readonly LayoutEntry[]>([])
  const { shown, isHidden } = useStore(editor.store, ({ drawings, slideId, deck }) => ({
    shown: drawings.get(slideId ?? ''),
    isHidden: deck.slides.find(({ id }) => id === slideId)?.isHidden === true,
  }))
  useEffect(() => void api.readLayouts().then(setLayouts), [api])
  if (!shown) return null
  const { background, bgOwn } = shown.slide
  const edit = (op: EditOp): void => void editor.edit(editor.snapshot.slideIds.map(slide => ({ ...op, target: { slide } })))
  const setColour = (color: string): void => edit({ op: 'setBackground', kind: 'solid', color })
  // The host does not tell which ones the slide has now.
  const choose = { value: '', label: t('choose'), disabled: true }
  return (
    <>
      <PanelGroup title={t('layout')}>
        <PanelRow>
          <Dropdown
            ariaLabel={t('layout')}
            value=""
            options={[choose, ...layouts.map(({ path, name }) => ({ value: path, label: name }))]}
            onPick={layoutPath => edit({ op: 'setSlideLayout', layoutPath })}
          />
          <Button onClick={() => edit({ op: 'setSlideLayout' })}>{t('reset')}</Button>
        </PanelRow>
      </PanelGroup>
      <PanelGroup title={t('background')}>
        <ColourField
          label={t('background')}
          groups={slidePalette(editor, t)}
          current={bgOwn ? (background.kind === 'solid' ? background.color.slice(0, 7).toUpperCase() : undefined) : null}
          none={{ label: t('fromLayout'), onPick: () => edit({ op: 'setBackground', kind: 'reset' }) }}
          onPick={setColour}
          onPickOther={hex => setColour(`#${hex}`)}
        />
      </PanelGroup>
      <PanelGroup title={t('transition')}>
        <Dropdown
          ariaLabel={t('transition')}
          value=""
          options={[choose, ...TRANSITIONS.map(([value, key]) => ({ value, label: t(key) }))]}
          onPick={kind => edit({ op: 'setTransition', kind })}
        />
      </PanelGroup>
      <PanelGroup title={t('slideShow')}>
        <Option>
          <Checkbox checked={isHidden} onChange={() => void toggleHidden(editor)} />
          {t('leaveOut')}
        </Option>
      </PanelGroup>
    </>
  )
}
