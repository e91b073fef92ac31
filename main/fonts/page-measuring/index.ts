export { MEASURED_PX, measureTexts, type TextToMeasure } from './measure-texts'
