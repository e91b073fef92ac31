// Masters and their layouts, in the place of the slides.

import { useStrings } from '../../../page/strings'
import { ThumbnailList } from '../../../page/ui'
import { useStore } from '../../editor'
import { layoutName, masterName } from '../deck/layout-names'
import { SLIDES_STRINGS } from '../strings'
import type { SlidesDesk } from '../desk/desk'
import { Thumbnail } from '../shown/Thumbnail'

/**
 * Shows masters and layouts through the same editor state as slides: the path of a part stands
 * where the id of a slide would, in the selection, in the thumbnail and in showSlide.
 */
export function LayoutList({ desk: { editor, text } }: { desk: SlidesDesk }) {
  const t = useStrings(SLIDES_STRINGS)
  // The default holds when the snapshot has no parts, and the list is then empty.
  const { parts = [], slideId } = useStore(editor.store, snapshot => ({ parts: snapshot.parts, slideId: snapshot.slideId }))
  return (
    <nav className="slide-list" data-region="slides">
      <ThumbnailList
        label={t('layouts')}
        items={parts}
        keyOf={({ partPath }) => partPath}
        nameOf={({ name }) => layoutName(name, t)}
        selected={slideId === undefined ? [] : [slideId]}
        current={slideId}
        onSelect={(_, current) => {
          // The open text is closed before the editor moves on, while the part it belongs to is
          // still the one shown. After showSlide it would be closed against another part.
          text.close()
          editor.showSlide(current)
        }}
      >
        {({ partPath: id, kind, name }, { isNear }) => (
          <div className="slide-layout" data-kind={kind}>
            <Thumbnail editor={editor} id={id} isNear={isNear} prefix={`list-${id}-`} />
            <p>{kind === 'master' ? t('masterOf', { name: masterName(name) }) : layoutName(name, t)}</p>
          </div>
        )}
      </ThumbnailList>
    </nav>
  )
}
