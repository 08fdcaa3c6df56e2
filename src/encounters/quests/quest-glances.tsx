/*
 * Draws the short quest summary for the start page, in one of two forms picked by the seat's role.
 * The DM gets the number of quests in play, any drafts, and the first three quests as links. A
 * player holding at least one purse gets the followed quest as a card above a link to the log.
 * Both forms work from the ledger's table and draw nothing while there is none.
 */
import { useRouter } from '@tanstack/react-router'
import { isQuestUnseen, useQuestState } from '#ledger/quests/quest-state.ts'
import { useLedgerValue, useSeat, useTable } from '#ledger/use-ledger.ts'
import { countOf } from '#model/base/text.ts'
import { questAudienceLabel } from '#model/rules/quests/quest-labels.ts'
import { campaignQuests, groupQuests, nextOpenObjective } from '#model/rules/quests/quest-lists.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { navigateTo } from '#shell/links/navigate-to.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { FollowedQuestCard } from './followed-quest-card.tsx'
import { questLogPath } from './quest-views.tsx'

/** The quests in a few words, for where everybody begins. */
export function QuestGlances() {
  const { role, purseIds } = useSeat()
  if (role === 'dm') return <QuestGlance />
  // A player seat without a purse makes this `false`, which React renders as nothing.
  return purseIds.length > 0 && <PlayerQuestGlance />
}

function QuestGlance() {
  const seat = useSeat()
  const quests = useLedgerValue((table) => {
    const { play, drafts } = groupQuests(table)
    // Only three quests are listed, but the heading counts the whole group: with five in play it
    // says 5 above three links. The audience label is worked out here because it needs the table.
    const shown = play.slice(0, 3).map((quest) => ({ quest, audience: questAudienceLabel(table, quest, seat) }))
    return { inPlay: play.length, drafts: drafts.length, shown }
  })
  if (!quests) return null
  const { inPlay, drafts, shown } = quests
  return (
    <section aria-label="Quests in play">
      <div className="section-head">
        <h2 className="heading">Quests in play</h2>
        <p className="small hint">
          {inPlay}
          {drafts > 0 && ` · ${countOf(drafts, 'draft')}`}
        </p>
        <ArrowLink href={questLogPath()} className="ml-auto">
          Open Quests
        </ArrowLink>
      </div>
      {inPlay === 0 && <p className="hint py-2">No quests in play.</p>}
      <ul>
        {shown.map(({ quest, audience }) => (
          <li key={quest.id}>
            <AppLink href={questLogPath(quest.id)} className="list-line quest-glance">
              <span className="quest-text">
                <span className="name">{quest.title}</span>
                <span className="small hint">
                  {[nextOpenObjective(quest)?.text, audience].filter(Boolean).join(' · ')}
                </span>
              </span>
              {quest.main && <Badge tone="role">Main</Badge>}
            </AppLink>
          </li>
        ))}
      </ul>
    </section>
  )
}

function PlayerQuestGlance() {
  const table = useTable()
  const router = useRouter()
  const { state } = useQuestState()
  if (!table) return null
  const quests = campaignQuests(table).filter(({ archived }) => !archived)
  // A followed quest that is no longer active, or was archived, loses its card although
  // `state.follow` may still name it.
  const followed = quests.find(({ id, status }) => id === state.follow && status === 'active')
  const updated = quests.filter((quest) => isQuestUnseen(state, quest)).length
  const active = quests.filter(({ status }) => status === 'active').length
  // Unseen changes win over the active count: two unseen among five active quests read "2
  // updated", and with none unseen "5 active".
  const news = updated > 0 ? `${updated} updated` : `${active} active`
  return (
    <section aria-label="Quests" className="grid gap-2">
      {followed && (
        <FollowedQuestCard table={table} quest={followed} open={() => navigateTo(router, questLogPath(followed.id))} />
      )}
      <ArrowLink href={questLogPath()}>Quest log{quests.length > 0 && ` · ${news}`}</ArrowLink>
    </section>
  )
}
