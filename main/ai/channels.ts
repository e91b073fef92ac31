// What pages ask of the assistant's back end, and the pieces of an answer that it pushes to them while the model writes.

/** The user's choices, kept in "ai-settings.json". Other fields, and providers that this version does not know, are carried along. */
export interface AiSettings {
  provider: string
  providers: Record<string, ProviderConfig>
  /** Off only when it is false. */
  vrxToolsEnabled?: boolean
}

export interface ProviderConfig {
  /** Empty where a sign-in gives the key. */
  apiKey: string
  model: string
  /** Replaces the provider's own address; the custom provider has no other. */
  baseUrl?: string
}

/** Stands for a stored key in what pages get and give back: they show foreign documents and never hold the key itself. */
export const STORED_KEY = '••••••••••••'

export interface AgentImage {
  base64: string
  mime: string
}

export interface AiToolCall {
  id: string
  name: string
  /** Empty when the model's arguments could not be read; `inputError` tells why. */
  input: unknown
  inputError?: string
  /** The answer was cut at its length limit within this call, so its arguments are likely incomplete. */
  truncated?: true
  /** The provider wants it back, unchanged, with the call in later turns. */
  providerData?: Record<string, unknown>
}

export interface AgentToolResult {
  /** Of the call that it answers. */
  id: string
  name: string
  output: string
  isError?: boolean
}

export type AgentMessage =
  | { role: 'user'; text: string; images?: AgentImage[] }
  /** Some models want their reasoning back. */
  | { role: 'assistant'; text: string; toolCalls?: AiToolCall[]; reasoning?: string }
  | { role: 'tool'; results: AgentToolResult[] }

export interface AgentToolDef {
  name: string
  description: string
  /** A JSON Schema of the arguments. */
  inputSchema: Record<string, unknown>
}

export interface AiStreamRequest {
  /** Chosen by the page, anew for every turn; names the turn in its chunks and in a cancellation. */
  requestId: string
  settings: AiSettings
  system: string
  messages: AgentMessage[]
  tools?: AgentToolDef[]
  /** In tokens; 8192 when not given. */
  maxTokens?: number
}

/** Every turn ends with one "done" or one "error"; a cancelled one with "done". */
export type AiStreamChunk = { requestId: string } & (
  | { type: 'delta'; text: string }
  | { type: 'reasoning'; text: string }
  | { type: 'tool-call'; toolCall: AiToolCall }
  /** The provider is sending; at most one every five seconds. */
  | { type: 'ping' }
  /** The provider began the turn again: what was shown of it is void. */
  | { type: 'restart' }
  /** "max_tokens" means that the answer was cut off. */
  | { type: 'done'; stopReason?: string }
  | { type: 'error'; error: string; errorCode?: AiErrorCode }
)

export type AiErrorCode =
  /** No provider is ready: a key, a model or the sign-in is missing. */
  | 'not-set-up'
  | 'key-refused'
  | 'credits'
  | 'overloaded'
  /** Nothing came for too long. */
  | 'timeout'
  /** The provider cannot be reached. */
  | 'network'
  /** The connection broke while the answer was arriving. */
  | 'interrupted'

export interface AiChatRequest {
  settings: AiSettings
  system: string
  user: string
}

export type AiChatResult = { ok: true; content: string } | { ok: false; error: string }

/** The service that answered; "error" when none did. */
export type SearchMethod = 'vrx' | 'serper' | 'duckduckgo' | 'error'

export interface WebHit {
  title: string
  url: string
  snippet: string
}

export interface WebSearchResult {
  results: WebHit[]
  answer?: string
  method: SearchMethod
  error?: string
}

export interface ImageHit {
  title: string
  imageUrl: string
  /** The page that shows the picture. */
  sourceUrl: string
  /** The name of the site or its host. */
  source: string
  width?: number
  height?: number
}

export interface ImageSearchResult {
  images: ImageHit[]
  method: SearchMethod
  error?: string
}

export interface CloudAccountState {
  loggedIn: boolean
  email?: string
}

export interface AiReadiness {
  ready: boolean
  /** What is missing, in the user's words. */
  reason?: string
}

export const AI_CHANNELS = {
  readiness: 'ai:readiness',
  getSettings: 'ai:get-settings',
  setSettings: 'ai:set-settings',
  stream: 'ai:stream',
  cancelStream: 'ai:cancel-stream',
  chat: 'ai:chat',
  webSearch: 'ai:web-search',
  imageSearch: 'ai:image-search',
  fetchImage: 'ai:fetch-image',
  generateImage: 'ai:generate-image',
  cloudAccount: 'ai:cloud-account',
  cloudLogin: 'ai:cloud-login',
} as const

/** What the page of an editor may ask. */
export const ASSISTANT_CHANNELS = Object.values(AI_CHANNELS).filter(channel => channel !== AI_CHANNELS.setSettings)

export interface AiRequests {
  /** Whether an answer can be had with the present settings. */
  [AI_CHANNELS.readiness]: () => AiReadiness
  [AI_CHANNELS.getSettings]: () => AiSettings
  [AI_CHANNELS.setSettings]: (settings: AiSettings) => void
  /** Answered after the last chunk. */
  [AI_CHANNELS.stream]: (request: AiStreamRequest) => void
  [AI_CHANNELS.cancelStream]: (requestId: string) => void
  [AI_CHANNELS.chat]: (request: AiChatRequest) => AiChatResult
  /** At most 6 results when no number is given; 8 pictures. */
  [AI_CHANNELS.webSearch]: (query: string, maximum?: number) => WebSearchResult
  [AI_CHANNELS.imageSearch]: (query: string, maximum?: number) => ImageSearchResult
  /** Nothing for an address that may not be asked or gives no picture. */
  [AI_CHANNELS.fetchImage]: (url: string) => AgentImage | null
  /** Errors are worded for the model, which reads them as the tool's result. */
  [AI_CHANNELS.generateImage]: (request: { prompt: string; aspectRatio?: string }) => { url: string } | { error: string }
  [AI_CHANNELS.cloudAccount]: (withEmail?: boolean) => CloudAccountState
  /** Answers at once; the user signs in in the browser. */
  [AI_CHANNELS.cloudLogin]: () => void
}

export const AI_EVENTS = { streamChunk: 'ai:stream-chunk' } as const
