export {
  FIRST_LAYER,
  INK_MEDIA_PREFIX,
  anchoredInkRunXml,
  findInkRuns,
  injectInkRunsIntoParagraph,
  stripInkRuns,
  type FoundInkRun,
  type InkPlacement,
} from './ink-runs'
