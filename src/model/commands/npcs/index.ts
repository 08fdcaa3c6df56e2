import { npcImport } from './npc-import.ts'

/** The world's people. */
export const npcCommands = [npcImport] as const
