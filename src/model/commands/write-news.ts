import { derivedId } from '../base/derived-id.ts'
import { findById } from '../base/index-of-id.ts'
import { cutText } from '../base/text.ts'
import type { CampaignTable } from '../records/campaign-table.ts'
import type { News } from '../records/journal/news.ts'
import { isPlayerCharacter } from '../rules/party/character-placement.ts'
import type { CommandContext } from './command-context.ts'

/** How much of it is kept for each character: players may miss an evening or two. */
const kept = 20

/**
 * Tells a purse's players what the DM did, for as long as they may be away; what belongs to the party, all of its
 * characters hear. Whoever a command tells several things reads them in one.
 */
export function writeNews(
  { before, draft, run, now }: CommandContext,
  purseId: string,
  { text, lines = [], propertyId, money }: Pick<News, 'text' | 'lines' | 'propertyId' | 'money'>,
): void {
  draft.journal.news ??= []
  const { news } = draft.journal
  for (const characterId of listeners(before, purseId)) {
    const id = derivedId(run.command.id, `-news-${characterId}`)
    const known = findById(news, id)
    const all = [...new Set([...(known?.lines ?? []), ...lines.map((line) => cutText(line, 500))])].slice(0, 50)
    if (known) {
      if (all.length > 0) known.lines = all
      continue
    }
    const isTheirs = (entry: News) => entry.purseId === characterId
    if (news.filter(isTheirs).length >= kept) news.splice(news.findIndex(isTheirs), 1)
    news.push({
      id,
      at: now,
      purseId: characterId,
      ...(propertyId !== undefined && { propertyId }),
      ...(money && { money }),
      text: cutText(text, 1500),
      ...(all.length > 0 && { lines: all }),
    })
  }
}

function listeners(table: CampaignTable, purseId: string): string[] {
  const isParty = findById(table.purses, purseId)?.kind === 'party'
  const heard = table.purses.filter((purse) => (isParty ? !purse.nonParty : purse.id === purseId))
  return heard.filter((purse) => isPlayerCharacter(table, purse)).map(({ id }) => id)
}
