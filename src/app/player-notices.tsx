import { useState } from 'react'
import { NewsNotifier } from '#desk/home/news-notifier.tsx'
import { QuestUpdateNotifier } from '#encounters/quests/quest-update-notifier.tsx'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { lazyPart, Nothing } from '#ui/lazy-part.tsx'

const TurnNotifier = lazyPart(async () => (await import('#tabletop/turns/turn-notifier.tsx')).TurnNotifier, Nothing)

const VoteNotifier = lazyPart(async () => (await import('#tabletop/zones/vote-notifier.tsx')).VoteNotifier, Nothing)

/**
 * What tells players of news on whatever screen. Each remembers what it knows, and tells what comes to that: with another
 * campaign, they begin anew.
 */
export function PlayerNotices() {
  // A vote that is over is no longer in the campaign's copy, and still news.
  const isVoting = useLedgerValue(({ journal }) => journal.world?.zoneRequests !== undefined) === true
  const [hasVoted, setVoted] = useState(isVoting)
  if (isVoting && !hasVoted) setVoted(true)
  const isFighting = useLedgerValue(({ journal }) => journal.world?.tabletop?.presentation !== undefined) === true
  return (
    <>
      <QuestUpdateNotifier />
      <NewsNotifier />
      {hasVoted && <VoteNotifier />}
      {isFighting && <TurnNotifier />}
    </>
  )
}
