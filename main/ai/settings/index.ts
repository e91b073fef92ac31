export { activeProvider, cloudToolsEnabled, resolveAiSettings, withStoredKey, withoutKeys } from './ai-settings'
export { AiSettingsStore } from './settings-store'
