import type { ShapeNode } from '../../../main/slides/render/channels'
import { useStrings } from '../../../page/strings'
import { Dropdown, Field, FieldGroup, PanelGroup, Segments } from '../../../page/ui'
import { hasText, type FoundNode } from '../deck/nodes'
import { editSelected } from '../deck/text-formats'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../view/desk'
import { common } from './common'

export function TextGroup({ desk: { editor }, selection }: { desk: SlidesDesk; selection: readonly FoundNode[] }) {
  const t = useStrings(SLIDES_STRINGS)
  const texts = selection.flatMap(({ node }) => (hasText(node) ? [(node as ShapeNode).text] : []))
  const autofit = common(texts.map(text => text?.autofit ?? 'none'))
  const options = [
    { value: 'none', label: t('keepSize') },
    { value: 'shrink', label: t('shrinkText') },
    { value: 'resize', label: t('growBox') },
  ]
  const places = [
    { value: 'top', label: t('atTop') },
    { value: 'middle', label: t('inMiddle') },
    { value: 'bottom', label: t('atBottom') },
  ] as const
  return (
    <PanelGroup title={t('text')}>
      <FieldGroup label={t('textPlace')}>
        <Segments
          label={t('textPlace')}
          options={places}
          value={common(texts.map(text => text?.anchor ?? 'top'))}
          onPick={anchor => void editSelected(editor, { op: 'setTextAnchor', anchor })}
        />
      </FieldGroup>
      <Field label={t('tooLong')}>
        <Dropdown
          ariaLabel={t('tooLong')}
          value={autofit ?? ''}
          options={options}
          onPick={picked => void editSelected(editor, { op: 'setTextBodyProps', props: { autofit: picked } })}
        />
      </Field>
    </PanelGroup>
  )
}
