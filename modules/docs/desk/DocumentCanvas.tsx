// The document on its pages: React makes the elements, the editor fills them.

import { useEffectEvent, useLayoutEffect, useRef } from 'react'
import { DocsEditor, type EditorOptions } from '../editing/editor'
import type { OpenedDocument } from '../engine/engine'
import 'prosemirror-view/style/prosemirror.css'
import '../document.css'
import '../editor.css'

export interface DocumentCanvasProps {
  file: OpenedDocument
  options: EditorOptions
  isDark: boolean
  /**
   * Gets the editor once it is made, and undefined just before it is destroyed.
   */
  onEditor: (editor: DocsEditor | undefined) => void
}

export function DocumentCanvas({ file, options, isDark, onEditor }: DocumentCanvasProps) {
  const canvas = useRef<HTMLDivElement>(null)
  // As effect events, the callback and the options are read as they are at the time without being
  // dependencies: a new callback or changed options do not build the editor anew, only another
  // file does.
  const give = useEffectEvent(onEditor)
  const given = useEffectEvent(() => options)
  // Before the next frame: the whole document takes the place of its first pages, and nothing flickers.
  useLayoutEffect(() => {
    // Finds the elements below by their data-part, so the names here and in the markup have to
    // agree.
    const element = (name: string): HTMLElement => canvas.current!.querySelector<HTMLElement>(`[data-part="${name}"]`)!
    const editor = new DocsEditor(
      file,
      {
        canvas: canvas.current!,
        size: element('size'),
        pages: element('pages'),
        papers: element('papers'),
        text: element('text'),
        bar: element('bar'),
        sheet: element('sheet'),
        probe: element('probe'),
      },
      given(),
    )
    give(editor)
    return () => {
      // Whoever holds the editor lets go of it first, so that nobody is left with a destroyed one.
      give(undefined)
      editor.destroy()
    }
  }, [file])
  // A change of the key makes React create all these elements anew and drop what an editor has put
  // into them. The file has to change along with it, as the effect that fills them depends on the
  // file alone.
  return (
    <div className="docs-canvas" data-dark={isDark ? '' : undefined} ref={canvas} key={options.beginning ? 'beginning' : 'whole'}>
      <div className="docs-book" data-part="size">
        <div className="paper" data-part="pages">
          <div data-part="papers" />
          <div data-part="text" />
        </div>
        <div className="story-bar" data-part="bar" hidden />
      </div>
      <div className="sheet-room">
        <div className="paper sheet" data-part="sheet" />
        <div className="paper" data-part="probe" />
      </div>
    </div>
  )
}
