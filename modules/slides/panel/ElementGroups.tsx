// What else belongs to an element: its shape, where it leads, and what it plays.

import { useEffect, useState } from 'react'
import type { RenderNode } from '../../../main/slides/render/channels'
import { useStrings } from '../../../page/strings'
import { AppliedText, Dropdown, PanelGroup } from '../../../page/ui'
import { editSelected } from '../deck/text-formats'
import { useSlideDetails } from '../deck/use-details'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../view/desk'
import { SHAPES } from '../view/shapes'

export function GeometryGroup({ desk: { editor }, preset }: { desk: SlidesDesk; preset: string }) {
  const t = useStrings(SLIDES_STRINGS)
  const known = SHAPES.map(([value, key]) => ({ value, label: t(key) }))
  const options = known.some(({ value }) => value === preset) ? known : [{ value: preset, label: preset }, ...known]
  return (
    <PanelGroup title={t('shape')}>
      <Dropdown
        ariaLabel={t('shape')}
        value={preset}
        options={options}
        onPick={prst => void editSelected(editor, { op: 'setShapeGeometry', prst })}
      />
    </PanelGroup>
  )
}

export function LinkGroup({ desk: { editor }, node }: { desk: SlidesDesk; node: RenderNode }) {
  const t = useStrings(SLIDES_STRINGS)
  const target = useSlideDetails(editor)?.links.find(({ elementId }) => elementId === node.sourceId)?.target
  const shown = target?.kind === 'url' ? target.url : target?.kind === 'slide' ? t('slideNumber', { number: target.slideIndex + 1 }) : ''
  const set = (text: string): void => {
    const words = text.trim()
    // A number stands for a slide.
    const number = /^(?:\D+ )?(\d+)$/.exec(words)?.[1]
    const link = words === '' ? null : number ? { kind: 'slide', slideIndex: Number(number) - 1 } : { kind: 'url', url: words }
    void editSelected(editor, { op: 'setLink', link })
  }
  return (
    <PanelGroup title={t('link')}>
      <AppliedText aria-label={t('linkTarget')} value={shown} placeholder={t('linkPlaceholder')} onApply={set} />
    </PanelGroup>
  )
}

export function MediaGroup({ desk: { api, editor }, node }: { desk: SlidesDesk; node: RenderNode & { type: 'picture' } }) {
  const t = useStrings(SLIDES_STRINGS)
  const { slideId } = editor.snapshot
  const [address, setAddress] = useState<string | null>(null)
  const { sourceId, media } = node
  useEffect(() => {
    if (slideId !== undefined) void api.mediaAddress(slideId, sourceId).then(setAddress)
  }, [api, slideId, sourceId])
  if (address === null) return null
  return (
    <PanelGroup title={t('recording')}>
      {media === 'audio' ? <audio src={address} controls /> : <video className="panel-film" src={address} controls />}
    </PanelGroup>
  )
}
