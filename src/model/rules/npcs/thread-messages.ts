import type { Conversation, ConversationMessage } from '../../records/npcs/conversation.ts'

type Named = Pick<ConversationMessage, 'id'>

export const isRumour = ({ id }: Named) => id.endsWith('-rumour')

/** What somebody bought to hear answers no question. */
export const isSold = (message: Named) => isRumour(message) || message.id.endsWith('-answer')

export const isLetter = ({ id, author }: Pick<ConversationMessage, 'id' | 'author'>) =>
  author === 'character' && id.endsWith('-letter')

/** Whoever got a letter answers it from wherever they are. */
export const hasLetter = ({ messages }: Pick<Conversation, 'messages'>) => messages.some(isLetter)

/** What somebody paid for stays theirs to read, however far away they are. */
export const isKept = (thread: Pick<Conversation, 'messages'>) => hasLetter(thread) || thread.messages.some(isSold)
