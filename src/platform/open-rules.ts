import { createCreatureIndex } from '#contract/encounters/creature-index.ts'
import { createOpen5eReader, openRulesSettings } from '#contract/open-rules/open5e.ts'

export const openRules = openRulesSettings(import.meta.env)

const readOpen5e = createOpen5eReader(openRules.origin)

/** The creatures of the open rules, which this window reads at most once an hour. */
export const srdCreatureIndex = createCreatureIndex(openRules, readOpen5e)
