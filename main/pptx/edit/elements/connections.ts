import { editChild, editFirst, element } from '../../../office-graphics/markup'
import type { ConnectionRef } from '../../model'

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
