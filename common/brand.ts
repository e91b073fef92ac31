// The brand that this program is built for: every name, address and default that differs between builds.

import type { Lang } from './languages'
import type { DocumentDefaults } from './service-input'

export type BrandLang = 'ru' | 'pt' | 'en'
export type EditorModule = 'docs' | 'sheets' | 'slides' | 'pdf' | 'markdown'
type ByLang = Record<BrandLang, string>

export interface AiModel {
  id: string
  name: string
  hostByLang: ByLang
}

export interface Brand {
  id: string
  productName: string
  productNameByLang: ByLang
  serviceName: string
  serviceNameByLang: ByLang
  moduleNameByLang: Record<EditorModule, ByLang>
  publisher: string
  appId: string
  executableName: string
  webAppUrl: string
  apiBaseUrl: string
  supportEmail: string
  supportPhone: string
  legal?: { termsUrl: string; rightsHolder: string }
  aboutSiteUrl: string
  /** Where the program's public source code lies. */
  sourceCodeUrl: string
  uiLanguages: readonly Lang[]
  defaultLanguage: Lang
  userDataDirName: string
  updateFeeds: { windows: string; macos: string }
  store: {
    identityName: string
    publisher: string
    publisherDisplayName: string
    applicationId: string
    displayName: string
    languages: string
    backgroundColor: string
  }
  /** Of new documents, while the user has set nothing else. */
  documentDefaults: Required<Pick<DocumentDefaults, 'font' | 'sizeHalfPoints' | 'lineTwips' | 'align'>>
  hideOstrivanFeatures: boolean
  /** Whose public registers the service checks companies against. */
  registryLang: 'ru' | 'pt'
  /** The Ostrivan cloud's site, without a slash at its end. */
  cloudSiteUrl: string
  /** Serves the fonts that users can add. */
  fontCatalogUrl: string
  defaultUpdateChannel: 'stable' | 'beta'
  assistantAuthor: string
  aiModels: readonly AiModel[]
  aiModelsNoteByLang?: ByLang
}

const same = (name: string): ByLang => ({ ru: name, pt: name, en: name })

export const BUILD_BRAND: Brand = {
  id: 'tarvon',
  productName: 'Tarvon Office',
  productNameByLang: same('Tarvon Office (beta)'),
  serviceName: 'Tarvon',
  serviceNameByLang: same('Tarvon'),
  moduleNameByLang: {
    docs: { en: 'Docs', pt: 'Documentos', ru: 'Документы' },
    sheets: { en: 'Sheets', pt: 'Folhas de cálculo', ru: 'Таблицы' },
    slides: { en: 'Slides', pt: 'Apresentações', ru: 'Презентации' },
    pdf: same('PDF'),
    markdown: same('Markdown'),
  },
  publisher: 'Tarvon',
  appId: 'example.tarvon.office',
  executableName: 'tarvon-office',
  webAppUrl: 'https://app.tarvon.example',
  apiBaseUrl: 'https://app.tarvon.example',
  supportEmail: 'support@tarvon.example',
  supportPhone: '+351 210 000 000',
  legal: { termsUrl: 'https://www.tarvon.example/terms', rightsHolder: 'Tarvon' },
  aboutSiteUrl: 'https://www.tarvon.example',
  sourceCodeUrl: 'https://code.tarvon.example/dovetrail',
  uiLanguages: ['pt', 'en'],
  defaultLanguage: 'pt',
  userDataDirName: 'Tarvon Office',
  updateFeeds: { windows: 'https://updates.tarvon.example/releases/windows', macos: 'https://updates.tarvon.example/releases/macos' },
  store: {
    identityName: 'Tarvon.Office',
    publisher: 'CN=Tarvon',
    publisherDisplayName: 'Tarvon',
    applicationId: 'TarvonOffice',
    displayName: 'Tarvon Office',
    languages: 'pt-PT',
    backgroundColor: '#1C1C1E',
  },
  documentDefaults: { font: 'Times New Roman', sizeHalfPoints: 24, lineTwips: 276, align: 'both' },
  hideOstrivanFeatures: true,
  registryLang: 'pt',
  cloudSiteUrl: 'https://www.ostrivan.example',
  fontCatalogUrl: 'https://fonts.tarvon.example',
  defaultUpdateChannel: 'beta',
  assistantAuthor: 'Tarvon Assistant',
  aiModels: [],
}

let developmentAddress = ''
let overrideAddress = ''

/** Never keep what this answers: the service's address may change while the program runs. */
export function activeBrand(): Brand {
  const address = overrideAddress || developmentAddress
  return address ? { ...BUILD_BRAND, apiBaseUrl: address, webAppUrl: address } : BUILD_BRAND
}

/** The service's address that applies while the user has set no other. */
export function defaultApiBaseUrl(): string {
  return developmentAddress || BUILD_BRAND.apiBaseUrl
}

/** For a development run only: the address of a service under development. */
export function setDevelopmentApiBaseUrl(address: string): void {
  developmentAddress = trimAddress(address)
}

export function setApiBaseUrlOverride(address: string | null): void {
  overrideAddress = trimAddress(address ?? '')
}

export function brandLangOf(lang: Lang): BrandLang {
  return lang === 'ru' || lang === 'pt' ? lang : 'en'
}

export function brandProductName(lang: Lang): string {
  return activeBrand().productNameByLang[brandLangOf(lang)]
}

export function moduleTitle(brand: Brand, module: EditorModule, lang: Lang): string {
  return `${brand.productNameByLang[brandLangOf(lang)]} ${brand.moduleNameByLang[module][brandLangOf(lang)]}`
}

const paramsByLang = new Map<Lang, Record<string, string>>()

/** What "{brand}", "{service}", "{brandDocs}" and the like stand for in the program's texts. */
export function brandParams(lang: Lang): Record<string, string> {
  const known = paramsByLang.get(lang)
  if (known) return known
  const params: Record<string, string> = {
    brand: BUILD_BRAND.productNameByLang[brandLangOf(lang)],
    service: BUILD_BRAND.serviceNameByLang[brandLangOf(lang)],
  }
  for (const module of Object.keys(BUILD_BRAND.moduleNameByLang) as EditorModule[]) {
    params[`brand${module.charAt(0).toUpperCase()}${module.slice(1)}`] = moduleTitle(BUILD_BRAND, module, lang)
  }
  paramsByLang.set(lang, params)
  return params
}

function trimAddress(address: string): string {
  return address.trim().replace(/\/+$/, '')
}
