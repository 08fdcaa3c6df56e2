/*
 * Gives the English text for barter modes, stances, attempt states and lines. Each table is a
 * Record over its key type, so a key without a label is a type error.
 */
import type { NpcBarterAttempt } from '#model/records/npcs/npc-barter-attempt.ts'
import type { BarterLineKey, BarterMode, BarterStance } from '#model/rules/npcs/barter/barter-lines.ts'

export const barterModeLabels: Record<BarterMode, string> = {
  dm: 'DM decides',
  confirm: 'Server rolls, DM confirms',
  auto: 'Automatic',
}

export const stanceLabels: Record<BarterStance, string> = {
  generous: 'Generous (DC \u22122)',
  fair: 'Fair',
  shrewd: 'Shrewd (DC +2)',
}

export const attemptStatusLabels: Record<NpcBarterAttempt['status'], string> = {
  accepted: 'Accepted',
  countered: 'Counter-offer',
  refused: 'Refused',
  queued: 'Waiting for the DM',
  confirm: 'Rolled · confirm',
  declined: 'Declined',
  cancelled: 'Cancelled',
}

/**
 * The names in braces are plain text here; nothing in this table fills them in.
 */
export const barterLineLabels: Record<BarterLineKey, string> = {
  greet: 'Greeting',
  barter: 'Barter opens',
  accept: 'Accepts',
  counter: 'Counters ({coins})',
  refuse: 'Refuses after a roll',
  tooLow: 'Too low (no roll)',
  noInterest: "Doesn't want an item ({item})",
  cooldown: 'Come back later ({time})',
  dm: 'Sends to the DM',
  bye: 'Farewell',
}
