/*
 * Puts the groups of topics, each written in a file of its own, into the one list that is the DM's
 * guide.
 */
import type { HelpGroup } from '../../help-topic.ts'
import { install } from './install.ts'
import { money } from './money.ts'
import { play } from './play.ts'
import { safety } from './safety.ts'
import { sharing } from './sharing.ts'
import { start } from './start.ts'
import { windows } from './windows.ts'
import { world } from './world.ts'

/**
 * The players' guide picks its installation topics out of this list by the id "install", so that
 * group has to stay here under that id.
 */
export const dmHelpGroups: readonly HelpGroup[] = [start, play, money, world, sharing, windows, safety, install]
