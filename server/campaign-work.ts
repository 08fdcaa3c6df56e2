/*
 * Wraps the model's work on whole campaigns, so that callers use it as before while each call runs
 * through briefly. Names, parameters and results stay those of the model, and the work stays
 * synchronous.
 */
import * as sessions from '#model/commands/money/recorded-lines.ts'
import * as engine from '#model/engine/apply-command.ts'
import * as batches from '#model/engine/apply-commands.ts'
import * as awards from '#model/engine/award-encounter.ts'
import * as rules from '#model/checks/assert-campaign.ts'
import * as checks from '#model/checks/validate-table.ts'
import * as extracts from '#model/rules/journal/extract-session.ts'
import * as tallies from '#model/rules/treasure/fairness/loot-tally.ts'
import * as pages from '#model/view/for-earlier-pages.ts'
import * as views from '#model/view/player-view.ts'
import { briefly } from './thread-time.ts'

/*
 * What the server does with a whole campaign: nobody knows beforehand how long it takes. Lint lets other files import
 * none of it from the model, so that all of it ends in time.
 */

function inTime<Given extends unknown[], Result>(work: (...given: Given) => Result): (...given: Given) => Result {
  // briefly gets a function without arguments, so the work begins only when briefly calls it, not
  // while its arguments are put together.
  return (...given) => briefly(() => work(...given))
}

export const runCommand = inTime(engine.runCommand)
export const applyCommands = inTime(batches.applyCommands)
export const awardEncounter = inTime(awards.awardEncounter)
export const awardEncounterXp = inTime(awards.awardEncounterXp)
export const assertCampaign = inTime(rules.assertCampaign)
export const validateTable = inTime(checks.validateTable)
export const completedTable = inTime(checks.completedTable)
export const playerView = inTime(views.playerView)
export const forEarlierPages = inTime(pages.forEarlierPages)
export const archiveReadingOf = inTime(views.archiveReadingOf)
/**
 * This one returns a function. The inner inTime covers making the reader, the outer one each later
 * call of it; with one alone, either part would run unwatched.
 */
export const archiveReaderOf = (...given: Parameters<typeof views.archiveReaderOf>) =>
  inTime(inTime(views.archiveReaderOf)(...given))
export const extractSession = inTime(extracts.extractSession)
/**
 * Taken off its object, the function is called without a receiver and can't count on `this`.
 */
export const tallyKeptElsewhere = inTime(tallies.sessionTallies.readKeptElsewhere)
export const learnLines = inTime(sessions.learnLines)
