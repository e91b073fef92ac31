// The slide for screen readers, to whom its drawing says nothing: from back to front, as the Tab key walks through it.

import type { RenderNode, RenderSlide, TableNode } from '../../../main/slides/render/channels'
import { useStrings } from '../../../page/strings'
import type { DeckEditor } from '../deck/deck-editor'
import { isMainTitle, nameOf, ownNodes, plainText } from '../deck/nodes'
import { useSettled } from '../deck/use-settled'
import { SLIDES_STRINGS } from '../strings'
import { kindOf, wordsOf } from '../desk/labels'

export function SlideWords({ slide }: { slide: RenderSlide }) {
  return (
    <div className="slide-words">
      <Words nodes={ownNodes(slide)} />
    </div>
  )
}

/** The words of the slide that is worked on. */
export function CanvasWords({ editor }: { editor: DeckEditor }) {
  const slide = useSettled(editor.store, () => editor.shown?.slide)
  return slide && <SlideWords slide={slide} />
}

function Words({ nodes }: { nodes: readonly RenderNode[] }) {
  const t = useStrings(SLIDES_STRINGS)
  return nodes.map(node => {
    const key = nameOf(node)
    if (node.type === 'group') return <Words key={key} nodes={node.children} />
    if (node.type === 'table') return <Cells key={key} table={node} />
    const words = wordsOf(node)
    if (isMainTitle(node)) return <h2 key={key}>{words}</h2>
    if (node.type === 'text' || node.type === 'shape') return <p key={key}>{words}</p>
    return <p key={key}>{[t(kindOf(node)), words].filter(Boolean).join(', ')}</p>
  })
}

function Cells({ table: { cells, gridY, styleFlags } }: { table: TableNode }) {
  return (
    // Without lines the browser would take it for a means of layout.
    <table role="table">
      <tbody>
        {gridY.slice(1).map((_, row) => (
          <tr key={row}>
            {cells
              .filter(cell => cell.row === row)
              .map(cell => {
                const Cell = row === 0 && styleFlags.firstRow ? 'th' : 'td'
                return (
                  <Cell key={cell.col} colSpan={cell.gridSpan} rowSpan={cell.rowSpan}>
                    {plainText(cell)}
                  </Cell>
                )
              })}
          </tr>
        ))}
      </tbody>
    </table>
  )
}
