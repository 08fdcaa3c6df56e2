import { answersTo, bestFirst, plainTextsOf } from '#model/base/search.ts'
import { screenEntries } from '#shell/palette/screen-entries.ts'
import type { HelpGroup, HelpTopic } from './help-topic.ts'
import { dmHelpGroups } from './topics/dm/dm-help-groups.ts'
import { playerHelpGroups } from './topics/player/player-help-groups.ts'

/** Brings lists of groups together. A topic that several of them have is told as the first one tells it. */
export function mergeHelpGroups(...lists: readonly (readonly HelpGroup[])[]): HelpGroup[] {
  const taken = new Set<string>()
  return lists.flat().flatMap((group) => {
    const topics = group.topics.filter(({ id }) => !taken.has(id))
    for (const { id } of topics) taken.add(id)
    if (topics.length === 0) return []
    return [topics.length === group.topics.length ? group : { ...group, topics }]
  })
}

export const helpGuides = {
  player: mergeHelpGroups(
    playerHelpGroups,
    dmHelpGroups.filter(({ id }) => id === 'install'),
  ),
  dm: dmHelpGroups,
}

export type GuideKey = keyof typeof helpGuides

export function guideFromSearch(value: unknown): GuideKey | undefined {
  return value === 'player' || value === 'dm' ? value : undefined
}

/** The only guide with this anchor. */
export function guideFromHash(hash: string, guides: Record<GuideKey, readonly HelpGroup[]>): GuideKey | undefined {
  const anchor = hash.replace(/^#/, '')
  const holds = (guide: GuideKey) =>
    guides[guide].some(({ id, topics }) => id === anchor || topics.some((topic) => topic.id === anchor))
  const [isPlayers, isDms] = [holds('player'), holds('dm')]
  if (isPlayers === isDms) return undefined
  return isPlayers ? 'player' : 'dm'
}

const textsOf = plainTextsOf(({ title, called, audience = '', paragraphs, links, email = '' }: HelpTopic) => {
  return [title, [audience, ...paragraphs, ...links.flat(), email].join('\n'), called] as const
})

const screens = [...screenEntries(true), ...screenEntries(false)]
const calledOf = plainTextsOf(({ called }: (typeof screens)[number]) => ['', '', called] as const)

/**
 * The groups with those of their topics that answer a search, both the best first. Where none does, those do that lead to the
 * screen that is called so.
 */
export function searchHelp(groups: readonly HelpGroup[], query: string): readonly HelpGroup[] {
  const ranked = (rankOf: (topic: HelpTopic) => number) => {
    const found = groups.map((group) => ({ ...group, topics: bestFirst(group.topics, rankOf) }))
    return bestFirst(found, ({ topics: [best] }) => (best ? rankOf(best) : 0))
  }
  const found = answersTo(query, (match) => ranked((topic) => match(...textsOf(topic))))
  if (found.length > 0) return found
  const [screen] = answersTo(query, (match) => bestFirst(screens, (one) => match(...calledOf(one))))
  return ranked(({ links }) => Number(links.some(([, href]) => href === screen?.href)))
}
