// Which pages have headers and footers of their own, where these stand, and how the pages of the section with the cursor are numbered.
// Their text is edited on the pages.

import { useStrings } from '../../../page/strings'
import { Checkbox, Dropdown, Field, NumberField, Option, PanelRow } from '../../../page/ui'
import { useStore, withOption } from '../../editor'
import type { DocsEditor } from '../editing/editor'
import { headerChoices, setEvenPages } from '../editing/headers'
import { hasOwnHeaders, setFirstPage, setOwnHeaders } from '../editing/sections'
import { DOCS_STRINGS } from '../strings'
import type { GroupProps } from './group'
import { LengthField } from './LengthField'

const DISTANCES = { headerDist: 'headerFromTop', footerDist: 'footerFromBottom' } as const
const NUMBERS = { decimal: '1, 2, 3', lowerRoman: 'i, ii, iii', upperRoman: 'I, II, III', lowerLetter: 'a, b, c', upperLetter: 'A, B, C' }

function headersOf(editor: DocsEditor) {
  const { shown, sectionHere, view } = editor
  const { evenPages = shown.evenAndOddHeaders } = headerChoices(view.state.doc)
  const { titlePg, pageNumberFormat = 'decimal', pageNumberStart } = sectionHere.section
  return { titlePg, evenPages, pageNumberFormat, pageNumberStart }
}

export function HeaderState({ desk: { editor } }: GroupProps) {
  const { pageNumberFormat } = useStore(editor, () => headersOf(editor))
  return NUMBERS[pageNumberFormat as keyof typeof NUMBERS] ?? pageNumberFormat
}

export function HeaderGroup({ desk }: GroupProps) {
  const { editor, actions } = desk
  const t = useStrings(DOCS_STRINGS)
  const { titlePg, evenPages, pageNumberFormat, pageNumberStart } = useStore(editor, () => headersOf(editor))
  const { canBeOwn, isOwn } = useStore(editor, () => {
    const here = editor.sectionHere
    return { canBeOwn: here.place > 0, isOwn: hasOwnHeaders(editor.paged.sections, editor.view.state.doc, here) }
  })
  const page = useStore(editor, () => editor.sectionHere.section.settings)
  const number = (change: { fmt?: string; start?: number }): void =>
    editor.setSectionHere({ pageNumbers: { fmt: pageNumberFormat, start: pageNumberStart, ...change } })
  return (
    <>
      <Option>
        <Checkbox
          checked={titlePg}
          onChange={event => actions.chooseHeaders(setFirstPage(editor.paged.sections, editor.sectionHere, event.target.checked))}
        />
        {t('firstPageOwn')}
      </Option>
      <Option>
        <Checkbox
          checked={evenPages}
          onChange={event => actions.chooseHeaders(setEvenPages(editor.paged.sections, event.target.checked))}
        />
        {t('evenPagesOwn')}
      </Option>
      {canBeOwn && (
        <Option>
          <Checkbox
            checked={isOwn}
            onChange={event => actions.chooseHeaders(setOwnHeaders(editor.paged.sections, editor.sectionHere, event.target.checked))}
          />
          {t('sectionOwn')}
        </Option>
      )}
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
      <PanelRow>
        {(['headerDist', 'footerDist'] as const).map(name => (
          <Field key={name} label={t(DISTANCES[name])}>
            <LengthField
              least={0}
              mostTwips={page.pageHeight / 3}
              twips={page[name] ?? 0}
              onApply={distance => editor.setSectionHere({ settings: { ...page, [name]: distance } })}
            />
          </Field>
        ))}
      </PanelRow>
    </>
  )
}
