// What pages ask of the assistant's back end, and the pieces of an answer that it hands to them while the model writes.

import { channelTable, form } from '../../runtime/channel-table'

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
  /** The id of the call that it answers. */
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
  /** Chosen by the page, anew for every turn; names the turn in its pieces and in a cancellation. */
  requestId: string
  system: string
  messages: AgentMessage[]
  tools?: AgentToolDef[]
  /** In tokens; 8192 when not given. */
  maxTokens?: number
}

/** Every turn ends with one "done" or one "error"; a cancelled one with "done". */
export type AnswerPiece =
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

export type AiErrorCode =
  /** No provider is ready: a key, a model or the sign-in is missing. The error is a sentence for the user. */
  | 'not-set-up'
  /** The legal service refuses, and the error is a sentence for the user. */
  | 'refused'
  | 'key-refused'
  | 'credits'
  | 'overloaded'
  /** Nothing came for too long. */
  | 'timeout'
  /** The provider cannot be reached. */
  | 'network'
  /** The connection broke while the answer was arriving. */
  | 'interrupted'

/** The whole answer to a single question. */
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
  /** `generateImage` can be used. */
  canDraw: boolean
}

/** What the page of an editor may ask. The stored settings say who answers, and nobody else hears a word (`main/web/README.md`). */
export const ASSISTANT = channelTable('assistant', {
  requests: {
    assistantReadiness: form<() => AiReadiness>(),
    /** To the chosen provider. Answered when the page has taken the last piece. */
    streamAnswer: form<(request: AiStreamRequest) => void>(),
    cancelAnswer: form<(requestId: string) => void>(),
    /** Those in the question that the user has just sent; `readWebPage` asks him about others. */
    allowWebPages: form<(addresses: string[]) => void>(),
    /** Opens a link of an answer in the user's browser: he is asked when neither he nor a search has named it. */
    openAnswerLink: form<(address: string) => void>(),
    /** To the search service. At most 6 results when no number is given; 8 pictures. */
    searchWeb: form<(query: string, maximum?: number) => WebSearchResult>(),
    searchImages: form<(query: string, maximum?: number) => ImageSearchResult>(),
    /** To the user's cloud. Errors are worded for the model, which reads them as the tool's result. */
    generateImage: form<(request: { prompt: string; aspectRatio?: string }) => { url: string } | { error: string }>(),
    /**
     * A picture that `searchImages` or `generateImage` has named; nothing when there is none. Other addresses are not asked, since they
     * could carry the words of a document away.
     */
    fetchFoundImage: form<(url: string) => AgentImage | null>(),
  },
  questions: {
    /** The next pieces come when the page has answered. */
    takePieces: form<(requestId: string, pieces: AnswerPiece[]) => void>(),
  },
})

/** What the settings ask. */
export const AI_SETTINGS = channelTable('ai-settings', {
  requests: {
    getAiSettings: form<() => AiSettings>(),
    setAiSettings: form<(settings: AiSettings) => void>(),
    /** Whether the provider answers with these settings, which need not be stored. */
    testAiSettings: form<(settings: AiSettings) => { ok: true } | { ok: false; error: string; errorCode?: AiErrorCode }>(),
    cloudAccount: form<(withEmail?: boolean) => CloudAccountState>(),
    /** Answers at once; the user signs in in the browser. */
    cloudLogin: form<() => void>(),
  },
})

export interface CloudProject {
  projectId: string
  title: string
  kind: 'docs' | 'sheets' | 'slides' | 'other'
  /** 0 when it is not known. */
  ctimeMs: number
  /** A path on the cloud's site. */
  projectUrl: string
}

export interface CloudProjectsSnapshot {
  /** False when nobody is signed in to the cloud. */
  available: boolean
  /** Newest first. */
  projects: CloudProject[]
  /** When the whole list was fetched; 0 when that is not known. */
  syncedAt: number
}

/** The user's earlier projects in the cloud. */
export const CLOUD_PROJECTS = channelTable('cloud-projects', {
  requests: {
    /** As they were last seen. */
    cloudProjectsCached: form<() => CloudProjectsSnapshot | null>(),
    /** Null when the cloud does not answer. */
    cloudProjectsSync: form<() => CloudProjectsSnapshot | null>(),
    /** In the browser. */
    openCloudProject: form<(projectUrl: string) => void>(),
    /** Signs out of the cloud; its projects are forgotten here. */
    accountLogout: form<() => void>(),
  },
})
