export { endsWithAbbreviation } from './abbreviations'
export {
  beginsItem,
  beginsItemBelow,
  countsOn,
  isItemLabel,
  labelStyleOf,
  readLabels,
  standsApart,
  type Label,
  type NumberFormat,
} from './labels'
