/*
 * Joins the makers of all features into one list, and has the type check prove that no kind of
 * command was forgotten. The order counts: a campaign is played by taking the makers in turn, so
 * adding or moving one changes which command meets which state, and with it the table that comes
 * out.
 */
import { randomCharacterCommands } from './character-commands.ts'
import type { CommandKind, CommandMaker, MadeBy } from './command-maker.ts'
import { randomEstateCommands } from './estate-commands.ts'
import { randomEstatePeopleCommands } from './estate-people-commands.ts'
import { randomFactionCommands } from './faction-commands.ts'
import { randomFinanceCommands } from './finance-commands.ts'
import { randomGroupCommands } from './group-commands.ts'
import type { randomImports } from './import-commands.ts'
import { randomItemCommands } from './item-commands.ts'
import { randomMapCommands } from './map-commands.ts'
import { randomMarketCommands } from './market-commands.ts'
import { randomMoneyCommands } from './money-commands.ts'
import { randomNpcCommands } from './npc-commands.ts'
import { randomPlaceCommands } from './place-commands.ts'
import { randomSeasonCommands } from './season-commands.ts'
import { randomServiceCommands } from './service-commands.ts'
import { randomShipCommands } from './ship-commands.ts'
import { randomSmithCommands } from './smith-commands.ts'
import { randomTabletopCommands } from './tabletop-commands.ts'
import { randomTradeCommands } from './trade-commands.ts'
import { randomTrainingCommands } from './training-commands.ts'
import { randomTravelCommands } from './travel-commands.ts'
import { randomTreasureCommands } from './treasure-commands.ts'
import { randomQuestCommands } from './quest-commands.ts'

/** A feature adds its makers here. */
const makers = [
  ...randomMoneyCommands,
  ...randomCharacterCommands,
  ...randomItemCommands,
  ...randomFinanceCommands,
  ...randomPlaceCommands,
  ...randomMarketCommands,
  // After the services, whose first makers bring the party to where people are.
  ...randomServiceCommands,
  ...randomSmithCommands,
  ...randomNpcCommands,
  ...randomTradeCommands,
  ...randomTrainingCommands,
  ...randomGroupCommands,
  ...randomFactionCommands,
  ...randomTreasureCommands,
  ...randomQuestCommands,
  ...randomMapCommands,
  ...randomTabletopCommands,
  ...randomTravelCommands,
  ...randomSeasonCommands,
  ...randomEstatePeopleCommands,
  ...randomEstateCommands,
  ...randomShipCommands,
] as const satisfies readonly CommandMaker[]

/** Whatever people do in a campaign. */
export const randomCommands: readonly CommandMaker[] = makers

/**
 * The kinds that have a maker, here or among the imports. Those are imported as a type only, so
 * they count as made although this list never runs them. It has to read `makers`, whose `as const`
 * keeps the single kinds apart; `randomCommands` has lost them to its wider type. With a kind left
 * over, the record below requires a key for it, and the empty object no longer fits.
 */
type Made = MadeBy<(typeof makers | typeof randomImports)[number]>

/** The type check names here each kind of command that has no maker yet: the runs would prove nothing about it. */
const _unmade: Record<Exclude<CommandKind, Made>, CommandMaker> = {}
