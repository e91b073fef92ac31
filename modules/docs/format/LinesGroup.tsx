// Lines around the selected paragraphs, and the colour behind them.

import { useStrings } from '../../../page/strings'
import { ColourField, Dropdown, Field, FieldGroup, PanelRow } from '../../../page/ui'
import { useStore } from '../../editor'
import { selectedParagraphs, setParagraphFormat } from '../editing/paragraph-format'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { DOCS_STRINGS, type DocsKey } from '../strings'
import { CELL_COLOURS } from '../desk/choices'
import type { GroupProps } from './group'

/** By the letters of the sides, in the engine's order. */
const SIDES: Record<string, DocsKey> = { '': 'none', tblr: 'sideAll', t: 'sideAbove', b: 'sideBelow', tb: 'sideAboveBelow', l: 'sideLeft' }

export function LinesGroup({ desk: { editor } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const { borders, shading } = useStore(editor, ({ state }) => {
    const { format } = (selectedParagraphs(state)[0]?.node.attrs ?? { format: {} }) as ParagraphAttrs
    return { borders: format.borders ?? '', shading: format.shadingFill ?? null }
  })
  const own = borders in SIDES ? [] : [{ value: borders, label: '…' }]
  return (
    <PanelRow>
      <Field label={t('borderSides')}>
        <Dropdown
          ariaLabel={t('borderSides')}
          value={borders}
          options={[...own, ...Object.entries(SIDES).map(([value, key]) => ({ value, label: t(key) }))]}
          onPick={sides => editor.run(setParagraphFormat({ borders: sides || undefined, borderLines: undefined }))}
        />
      </Field>
      <FieldGroup label={t('shading')}>
        <ColourField
          label={t('shading')}
          groups={[{ label: t('shading'), columns: 8, colours: CELL_COLOURS }]}
          current={shading}
          none={{ label: t('none'), onPick: () => editor.run(setParagraphFormat({ shadingFill: undefined, shadingDisplay: undefined })) }}
          onPick={fill => editor.run(setParagraphFormat({ shadingFill: fill, shadingDisplay: undefined }))}
          onPickOther={fill => editor.run(setParagraphFormat({ shadingFill: fill, shadingDisplay: undefined }))}
        />
      </FieldGroup>
    </PanelRow>
  )
}
