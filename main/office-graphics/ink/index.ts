export {
  FIRST_LAYER,
  INK_MEDIA_PREFIX,
  anchoredInkRunXml,
  findInkRuns,
  injectInkRunsIntoParagraph,
  stripInkRuns,
  type InkPlacement,
} from './ink-runs'
