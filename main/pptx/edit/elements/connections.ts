import { editChild, editFirst, element, intAttr, withoutElements } from '../../../office-graphics/markup'
import type { ConnectionRef, OpenedDeck, Slide } from '../../model'
import { editElement } from './edit-element'

const CONNECTOR_ORDER = ['a:cxnSpLocks', 'a:stCxn', 'a:endCxn', 'a:extLst']

/** Null frees an end, and one that is left out stays as it is. */
export interface Connections {
  start?: ConnectionRef | null
  end?: ConnectionRef | null
}

/** Glues the ends of a connector to shapes. */
export function withConnections(xml: string, { start, end }: Connections): string {
  const put = (connector: string, name: string, ref: ConnectionRef | null | undefined): string =>
    ref === undefined
      ? connector
      : editChild(connector, CONNECTOR_ORDER, name, () => (ref ? element(name, { id: ref.id, idx: ref.idx }) : undefined))
  return editFirst(xml, 'p:cNvCxnSpPr', connector => put(put(connector, 'a:stCxn', start), 'a:endCxn', end))
}

/** Lets lines go from shapes that are gone. A later one may get the id of one of them, and lines must not hold on to that. */
export function freeConnectors(opened: OpenedDeck, slide: Slide, gone: ReadonlySet<number>): void {
  for (const el of slide.elements) {
    editElement(opened, { slide, el }, xml => {
      const freed = withoutElements(xml, ['a:stCxn', 'a:endCxn'], glue => gone.has(intAttr(glue, 'id') ?? 0))
      return freed === xml ? undefined : freed
    })
  }
}
