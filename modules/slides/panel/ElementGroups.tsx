// What else belongs to an element: its picture, where it leads, and what it plays.

import { Crop, Plus } from 'lucide-react'
import { useStrings } from '../../../page/strings'
import { AppliedText, Button, Field, IconButton, NumberField, PanelGroup, PanelRow } from '../../../page/ui'
import { useStore } from '../../shared'
import { canCrop, startCrop } from '../canvas/cropping'
import type { FoundNode } from '../deck/nodes'
import { editSelected } from '../deck/text-formats'
import { useAnswer } from '../deck/use-answer'
import { useSlideDetails } from '../deck/use-details'
import { SLIDES_STRINGS } from '../strings'
import { runAt, type LinkTarget } from '../text/edited-text'
import { linking } from '../text/text-keys'
import type { SlidesDesk } from '../view/desk'
import type { PictureNode } from '../../../main/slides/render/channels'

export function PictureGroup({ desk, node }: { desk: SlidesDesk; node: PictureNode }) {
  const t = useStrings(SLIDES_STRINGS)
  const { api, editor } = desk
  const replace = async (): Promise<void> => {
    const picture = await api.pickPicture()
    if (picture) await editSelected(editor, { op: 'replacePicture', bytes: picture.bytes, ext: picture.ext })
  }
  return (
    <PanelGroup title={t('picture')}>
      <PanelRow>
        <Field label={t('opacity')}>
          <NumberField
            value={Math.round((node.opacity ?? 1) * 100)}
            unit="%"
            least={0}
            most={100}
            step={10}
            onApply={percent => void editSelected(editor, { op: 'setPictureOpacity', opacity: percent / 100 })}
          />
        </Field>
        <Button onClick={() => void replace()}>{t('replace')}…</Button>
      </PanelRow>
      {canCrop(node) && (
        <Button onClick={() => startCrop(desk, node)}>
          <Crop aria-hidden />
          {t('crop')}
        </Button>
      )}
    </PanelGroup>
  )
}

/** Of the words that are selected in an open text, else of the element. */
export function LinkGroup({ desk: { editor, text, view }, found }: { desk: SlidesDesk; found: FoundNode }) {
  const t = useStrings(SLIDES_STRINGS)
  const { node, group } = found
  const details = useSlideDetails(editor)
  const isLinking = useStore(view, snapshot => snapshot.askedField === 'link')
  const range = useStore(text.store, ({ text: open }) => open?.range.head)
  const isWriting = range !== undefined
  const paragraph = range && text.text?.paragraphs[range.para]
  const run = paragraph && runAt(paragraph, range.offset)
  const isHere = ({ elementId }: { elementId: string }): boolean => elementId === node.sourceId
  const target = isWriting
    ? details?.textLinks.find(link => isHere(link) && link.paraIndex === range.para && link.runIndex === run)?.target
    : details?.links.find(isHere)?.target
  const canLead = isWriting || (!group && (node.type === 'shape' || node.type === 'text' || node.type === 'picture'))
  if (!canLead) return null
  const shown = target?.kind === 'url' ? target.url : target?.kind === 'slide' ? t('slideNumber', { number: target.slideIndex + 1 }) : ''
  const set = (typed: string): void => {
    const link = readLink(typed)
    if (text.text) text.edit(linking(link, target !== undefined))
    else void editSelected(editor, { op: 'setLink', link })
  }
  const isOpen = isLinking || shown !== ''
  return (
    <PanelGroup
      title={isWriting ? t('linkOfWords') : t('link')}
      aside={
        !isOpen && <IconButton size="small" icon={<Plus />} label={t('addLink')} onClick={() => view.change({ askedField: 'link' })} />
      }
    >
      {isOpen && (
        <div onBlur={() => view.change({ askedField: undefined })}>
          <AppliedText
            key={String(isLinking)}
            autoFocus={isLinking}
            aria-label={t('linkTarget')}
            value={shown}
            placeholder={t('linkPlaceholder')}
            onApply={set}
          />
        </div>
      )}
    </PanelGroup>
  )
}

/** A number stands for a slide. */
function readLink(typed: string): LinkTarget | null {
  const words = typed.trim()
  const number = /^(?:\D+ )?(\d+)$/.exec(words)?.[1]
  return words === '' ? null : number ? { kind: 'slide', slideIndex: Number(number) - 1 } : { kind: 'url', url: words }
}

export function MediaGroup({ desk: { api, editor }, node }: { desk: SlidesDesk; node: PictureNode }) {
  const t = useStrings(SLIDES_STRINGS)
  const address = useAnswer(editor, node.sourceId, (slideId, name) => api.mediaAddress(slideId, name))
  if (!address) return null
  return (
    <PanelGroup title={t('recording')}>
      {node.media === 'audio' ? <audio src={address} controls /> : <video className="panel-film" src={address} controls />}
    </PanelGroup>
  )
}
