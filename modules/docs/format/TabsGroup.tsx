// Where tabs in the selected paragraphs lead to. Those of the style are not listed; a paragraph only adds to them.

import { Plus, X } from 'lucide-react'
import type { TabStop } from '../../../main/docx'
import { useStrings } from '../../../page/strings'
import { Button, Dropdown, IconButton } from '../../../page/ui'
import { useStore, withOption } from '../../editor'
import { selectedParagraphs, setParagraphFormat } from '../editing/paragraph-format'
import type { ParagraphAttrs } from '../look/paragraph-look'
import { DOCS_STRINGS } from '../strings'
import type { GroupProps } from './group'
import { LengthField } from './LengthField'

const KINDS = { left: 'tabLeft', center: 'tabCentre', right: 'tabRight', decimal: 'tabDecimal' } as const
const LEADERS = { '': 'none', dot: 'leaderDots', underscore: 'leaderLine' } as const
const NONE: readonly TabStop[] = []
/** Behind the last one. */
const STEP = 720

export function TabsGroup({ desk: { editor } }: GroupProps) {
  const t = useStrings(DOCS_STRINGS)
  const stops = useStore(
    editor,
    ({ state }) => (selectedParagraphs(state)[0]?.node.attrs as ParagraphAttrs | undefined)?.format.tabStops ?? NONE,
  )
  const set = (next: readonly TabStop[]): void => void editor.run(setParagraphFormat({ tabStops: next.toSorted((a, b) => a.pos - b.pos) }))
  const change = (index: number, edit: Partial<TabStop>): void => set(stops.with(index, { ...stops[index]!, ...edit }))
  return (
    <>
      {stops.map(({ pos, val, leader = '' }, index) => (
        <div className="tab-stop" key={`${index}/${pos}`}>
          <LengthField aria-label={t('tabStopAt')} twips={pos} onApply={place => change(index, { pos: place })} />
          <Dropdown
            ariaLabel={t('alignment')}
            value={val}
            options={withOption(
              Object.entries(KINDS).map(([value, key]) => ({ value, label: t(key) })),
              val,
            )}
            onPick={value => change(index, { val: value as TabStop['val'] })}
          />
          <Dropdown
            ariaLabel={t('tabLeader')}
            value={leader}
            options={withOption(
              Object.entries(LEADERS).map(([value, key]) => ({ value, label: t(key) })),
              leader,
            )}
            onPick={value => change(index, { leader: (value || undefined) as TabStop['leader'] })}
          />
          <IconButton size="small" icon={<X />} label={t('removeTabStop')} onClick={() => set(stops.toSpliced(index, 1))} />
        </div>
      ))}
      <Button size="small" look="quiet" onClick={() => set([...stops, { pos: (stops.at(-1)?.pos ?? 0) + STEP, val: 'left' }])}>
        <Plus aria-hidden />
        {t('addTabStop')}
      </Button>
    </>
  )
}
