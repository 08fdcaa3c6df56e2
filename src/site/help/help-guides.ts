import { plainText } from '#model/base/plain-text.ts'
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

export function helpTopicMatches(topic: HelpTopic, query: string): boolean {
  const { title, audience = '', paragraphs, links, email = '' } = topic
  const text = [title, audience, ...paragraphs, ...links.flat(), email].join(' ')
  return plainText(text).includes(plainText(query.trim()))
}
