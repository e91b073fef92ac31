// Which pages have headers and footers of their own, and how pages are numbered. Their text is edited on the pages.

import { useStrings } from '../../../page/strings'
import { Checkbox, Dropdown, Field, NumberField, Option, PanelRow } from '../../../page/ui'
import { useStore, withOption } from '../../shared'
import type { DocsEditor } from '../editing/editor'
import { headerChoices, setHeaderChoices } from '../editing/headers'
import { hasOwnHeaders, setOwnHeaders } from '../editing/section-headers'
import { DOCS_STRINGS } from '../strings'
import type { GroupProps } from './group'
import { LastSection } from './LastSection'

const NUMBERS = { decimal: '1, 2, 3', lowerRoman: 'i, ii, iii', upperRoman: 'I, II, III', lowerLetter: 'a, b, c', upperLetter: 'A, B, C' }

function headersOf(editor: DocsEditor) {
  const { shown, section, view } = editor
  const { firstPage = section.titlePg, evenPages = shown.evenAndOddHeaders } = headerChoices(view.state.doc)
  const { pageNumberFormat = 'decimal', pageNumberStart } = section
  return { firstPage, evenPages, pageNumberFormat, pageNumberStart }
}

export function HeaderState({ desk: { editor } }: GroupProps) {
  const { pageNumberFormat } = useStore(editor, () => headersOf(editor))
  return NUMBERS[pageNumberFormat as keyof typeof NUMBERS] ?? pageNumberFormat
}

export function HeaderGroup({ desk }: GroupProps) {
  const { editor } = desk
  const t = useStrings(DOCS_STRINGS)
  const { firstPage, evenPages, pageNumberFormat, pageNumberStart } = useStore(editor, () => headersOf(editor))
  const { canBeOwn, isOwn } = useStore(editor, () => {
    const { index } = editor.sectionHere
    return { canBeOwn: index > 0, isOwn: hasOwnHeaders(editor, index) }
  })
  const number = (change: { fmt?: string; start?: number }): void =>
    editor.setSettings({ pgNumType: { fmt: pageNumberFormat, start: pageNumberStart, ...change } })
  return (
    <>
      <LastSection desk={desk}>
        <Option>
          <Checkbox checked={firstPage} onChange={event => editor.run(setHeaderChoices({ firstPage: event.target.checked }))} />
          {t('firstPageOwn')}
        </Option>
      </LastSection>
      <Option>
        <Checkbox checked={evenPages} onChange={event => editor.run(setHeaderChoices({ evenPages: event.target.checked }))} />
        {t('evenPagesOwn')}
      </Option>
      {canBeOwn && (
        <Option>
          <Checkbox checked={isOwn} onChange={event => setOwnHeaders(editor, editor.sectionHere.index, event.target.checked)} />
          {t('sectionOwn')}
        </Option>
      )}
      <LastSection desk={desk}>
        <PanelRow>
          <Field label={t('pageNumbers')}>
            <Dropdown
              ariaLabel={t('pageNumbers')}
              value={pageNumberFormat}
              options={withOption(
                Object.entries(NUMBERS).map(([value, label]) => ({ value, label })),
                pageNumberFormat,
              )}
              onPick={fmt => number({ fmt })}
            />
          </Field>
          <Field label={t('startAt')}>
            <NumberField
              decimals={0}
              least={0}
              most={32_767}
              value={pageNumberStart}
              placeholder={t('goesOn')}
              onApply={start => number({ start: Math.round(start) })}
              onClear={() => number({ start: undefined })}
            />
          </Field>
        </PanelRow>
      </LastSection>
    </>
  )
}
