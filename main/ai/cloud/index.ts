export { CloudSignIn, type LoginProgress } from './sign-in'
export {
  isStockPhoto,
  safeHost,
  vrxAnalyzeMedia,
  vrxConvertPdfToDocx,
  vrxGenerateImage,
  vrxImageSearch,
  vrxListPastProjects,
  vrxLoginInfo,
  vrxWebSearch,
} from './tool-commands'
export { vrxSlideGenerate } from './tool-endpoint'
export { CloudTool } from './tool-process'
