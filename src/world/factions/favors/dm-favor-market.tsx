/*
 * Lets the DM keep a faction's list of things on offer, and look back on requests already decided.
 * Nothing is stored from here: the cards and the editor send their own commands, and the lists are
 * drawn anew from the `faction` that is passed in. Only the outcome of a removal is held here,
 * because the card that sent it is gone by then. Requests still waiting are counted, not listed.
 */
import { useState } from 'react'
import type { ToldOutcome } from '#ledger/use-outcome-text.ts'
import { countOf } from '#model/base/text.ts'
import type { Faction } from '#model/records/factions/faction.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { nameOrDeparted, useFactionData } from '../use-faction-data.ts'
import { FavorEntryCard } from './favor-entry-card.tsx'
import { FavorEntryEditor } from './favor-entry-editor.tsx'
import { FavorRequestLine } from './favor-request-line.tsx'

/** What a faction does for those whom it owes: the DM keeps the list, and decides what is asked for. */
export function DmFavorMarket({ faction }: { faction: Faction }) {
  const { characters, purses } = useFactionData()
  /** What became of an entry that has left the list. */
  const [news, setNews] = useState<ToldOutcome>()
  // A faction may have neither field; both then read as empty lists.
  const { favorMarket: entries = [], favorRequests: requests = [] } = faction
  // `toReversed` works on a copy, so the history runs from the end of the stored list without
  // touching its order.
  const decided = requests.filter(({ status }) => status !== 'pending').toReversed()
  // Whatever isn't decided is pending: of 5 requests with 3 decided, 2 are waiting. With 4 entries
  // the hint then reads “4 entries · 2 waiting”, and the section starts out open.
  const waiting = requests.length - decided.length
  const count = countOf(entries.length, 'entry', 'entries')
  return (
    <FoldSection
      look="line"
      title="Favor market"
      hint={waiting > 0 ? `${count} · ${waiting} waiting` : count}
      defaultOpen={waiting > 0}
    >
      <FormMessages error="" notice={news} />
      {entries.length === 0 && (
        <>
          <FavorMarketWords />
          <p className="small hint">No entries yet.</p>
        </>
      )}
      {entries.length > 0 && (
        <ul className="faction-entries">
          {entries.map((entry) => (
            <FavorEntryCard
              key={entry.id}
              faction={faction}
              entry={entry}
              characters={characters}
              onRemoved={setNews}
            />
          ))}
        </ul>
      )}
      <div>
        <FoldSection look="line" title="Add an entry">
          {entries.length > 0 && <FavorMarketWords />}
          <FavorEntryEditor faction={faction} entry={null} />
        </FoldSection>
        {decided.length > 0 && (
          <FoldSection look="line" title="Decided requests and purchases" hint={`${decided.length} kept as history`}>
            <ul className="faction-entries">
              {decided.map((request) => (
                <FavorRequestLine
                  key={request.id}
                  request={request}
                  who={nameOrDeparted(purses, request.characterId)}
                  dm
                />
              ))}
            </ul>
          </FoldSection>
        )}
      </div>
    </FoldSection>
  )
}

/** Read before the first entry, and later where one adds another. */
function FavorMarketWords() {
  // Shown in one of two places, never both: at the top while there are no entries, and inside “Add
  // an entry” once there are some.
  return (
    <p className="small hint max-w-184">
      What this faction offers for Favor. There are no default entries: add your own, or start from a template and edit
      it. Players ask; you approve (the Favor is spent then) or decline. An item moves nothing by itself: hand it over
      with Add loot.
    </p>
  )
}
