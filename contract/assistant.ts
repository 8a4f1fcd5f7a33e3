// What the assistant in the page and the host's relay to the model server say to each other.

export interface AiModel {
  name: string;
  /** Bytes. */
  size: number;
  /** As the server states it, such as "7.6B". */
  params: string;
}

export interface AiStatus {
  /** "none" is the page's own word, for when it runs without a host. */
  backend: 'brennick' | 'ollama' | 'offline' | 'none';
  url?: string;
  models: AiModel[];
}

export interface AiChatRequest {
  id: string;
  model: string;
  messages: { role: 'system' | 'user' | 'assistant'; content: string }[];
  think?: boolean | null;
  /** The context length in tokens. */
  num_ctx?: number;
}

export interface AiChatAnswer {
  ok?: true;
  stopped?: true;
  error?: string;
}

/** One line of the server's stream, or its end. */
export interface AiChunk {
  id: string;
  data?: { message?: { content?: string; thinking?: string }; error?: string } | null;
  end?: true;
}
