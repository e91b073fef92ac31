export { MEASURED_PX, measureTexts, type PrivateFaceSource, type TextToMeasure } from './measure-texts'
