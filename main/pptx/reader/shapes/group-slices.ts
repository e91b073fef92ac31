import { readRoot } from '../../../office-graphics/markup'

/** Nothing else inside a group becomes an element. */
export const GROUP_CHILD_TAGS: readonly (string | undefined)[] = ['p:sp', 'p:pic', 'p:grpSp', 'p:graphicFrame', 'p:cxnSp']

export interface GroupSlice {
  name: string
  xml: string
  start: number
}

/** The exact texts of a group's children. Hidden ones are among them, which have no record: pair by id, not by position. */
export function sliceGroupChildren(groupXml: string): GroupSlice[] {
  const children = readRoot(groupXml)?.children.filter(({ name }) => GROUP_CHILD_TAGS.includes(name)) ?? []
  return children.map(({ name, from, to }) => ({ name, xml: groupXml.slice(from, to), start: from }))
}
