import { useMemo } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { isPartyNews } from '#model/rules/journal/party-news.ts'
import { campaignQuests } from '#model/rules/quests/quest-lists.ts'
import { LongList } from '#ui/lists/long-list.tsx'
import { ActivityLine } from './activity-line.tsx'

interface HappenedProps {
  /** As the session left it, and as its reader may see it. */
  table: CampaignTable
  sessionId: string
}

/** What was decided, who went where, and what their quests tell of it: an evening without money is remembered by that. */
export function Happened({ table, sessionId }: HappenedProps) {
  const deeds = useMemo(() => {
    const told = campaignQuests(table).flatMap(({ title, log }) =>
      log
        .filter((entry) => entry.sessionId === sessionId)
        .map(({ id, at, text }) => ({ id, at, summary: `${title}: ${text}` })),
    )
    // Each saved sheet and each permission is an event, too.
    return [...table.journal.events.filter(isPartyNews), ...told].toSorted((a, b) => a.at - b.at)
  }, [table, sessionId])
  if (deeds.length === 0) return null
  return (
    <section>
      <h3 className="subheading">What happened · {deeds.length}</h3>
      <LongList items={deeds} keyOf={({ id }) => id} rowHeight={58} label="What happened">
        {({ summary, at }) => <ActivityLine summary={summary} at={at} />}
      </LongList>
    </section>
  )
}
