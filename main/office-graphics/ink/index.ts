export {
  FIRST_LAYER,
  INK_MEDIA_PREFIX,
  INK_NAME_PREFIX,
  anchoredInkRunXml,
  findInkRuns,
  injectInkRunsIntoParagraph,
  stripInkRuns,
  type FoundInkRun,
  type InkPlacement,
} from './ink-runs'
