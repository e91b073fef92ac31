// What stands behind the text of every page.

import { useStrings } from '../../../page/strings'
import { AppliedText, ColourField, Field, FieldGroup } from '../../../page/ui'
import { useStore } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import { DOCS_STRINGS } from '../strings'
import type { GroupProps } from './group'

/**
 * Lets the user read and set the watermark and page colour of the document. Both components take
 * their values from backgroundOf through the editor's store, so the short state text and the
 * fields agree. Changes go to editor.setSettings, and come back through the same function.
 */
const PAGE_COLOURS = 'FFFFFF F2F2F2 FFF9E5 FDF1E7 E8F3EC E6EEFA F1ECF8 FBEAEA'.split(' ').map(value => ({ value, css: `#${value}` }))

/**
 * The defaults apply to undefined alone, so a setting nobody has touched falls back to what the
 * document shows. A removed watermark is null and a removed colour is '': neither falls back, and
 * both end as ''.
 */
function backgroundOf({ settings, shown }: DocsEditor): { watermark: string; pageColor: string } {
  const { watermark = shown.watermarkText, pageColor = shown.pageColor } = settings
  return { watermark: watermark ?? '', pageColor: pageColor ?? '' }
}

export function BackgroundState({ desk: { editor } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const { watermark, pageColor } = useStore(editor, () => backgroundOf(editor))
  // The watermark's own text wins; a page colour is mentioned when there is no watermark.
  return watermark || (pageColor ? t('pageColour') : t('noBackground'))
}

export function BackgroundGroup({ desk: { editor } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const { watermark, pageColor } = useStore(editor, () => backgroundOf(editor))
  return (
    <>
      <Field label={t('watermark')}>
        <AppliedText value={watermark} placeholder={t('none')} onApply={text => editor.setSettings({ watermark: text.trim() || null })} />
      </Field>
      <FieldGroup label={t('pageColour')}>
        <ColourField
          label={t('pageColour')}
          groups={[{ label: t('pageColour'), columns: 8, colours: PAGE_COLOURS }]}
          current={pageColor || null}
          none={{ label: t('none'), onPick: () => editor.setSettings({ pageColor: '' }) }}
          onPick={value => editor.setSettings({ pageColor: value })}
          onPickOther={value => editor.setSettings({ pageColor: value.toUpperCase() })}
        />
      </FieldGroup>
    </>
  )
}
