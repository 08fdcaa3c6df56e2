/*
 * Shows the people of the world as a register with one open record beside it, for the DM and for
 * players alike. The address holds the id of whoever is open, or `new` while the DM writes about
 * somebody, so opening and closing go through `open`. Each render derives one list from the table,
 * the seat and the offered services, and that list decides who is shown, whose record can open and
 * whose letters appear below. The template and the lost name are local state that feeds the form
 * for somebody new.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { useMarketHere } from '#ledger/use-standpoints.ts'
import { groupBy } from '#model/base/group-by.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { controlsNpc, npcPresentForGroups } from '#model/rules/npcs/npc-presence.ts'
import { offeredServices, serviceNames } from '#model/rules/services/offered-services.ts'
import { seatStandpoints } from '#model/rules/party/group-members.ts'
import { FeatureActions, type FeatureProps } from '#shell/features/feature-screen.tsx'
import { useAddressedRecord } from '#shell/links/use-addressed-record.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ListWithRecord, RecordHead } from '#ui/lists/list-with-record.tsx'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { CompanionFunds } from './companion-funds.tsx'
import { duplicateNpc, NpcEditor } from './npc-editor.tsx'
import { NpcImport } from './npc-import.tsx'
import { useSoughtTalk } from './npc-interaction.tsx'
import { NpcRecord } from './npc-record.tsx'
import { NpcThread } from './npc-thread.tsx'
import { type ListedNpc, PeopleRegister } from './people-register.tsx'
import './people.css'

/** The people of the world: the DM brings them in, and whoever is near can be talked to. */
export function LocationNpcs({ dm }: FeatureProps) {
  const table = useTable()
  const seat = useSeat()
  const here = useMarketHere()
  const { openId: asked = '', open } = useAddressedRecord('npc')
  // Looked up among the conversations further down: when it is found there, the banner about
  // somebody who isn’t here stays away.
  const sought = useSoughtTalk()
  // What the form for somebody new starts from, either a copy or a rescued draft. Closing the form
  // doesn’t clear it; the next `write` or `writeAgain` replaces it.
  const [template, setTemplate] = useState<Npc>()
  /** Whom somebody else removed while the DM wrote about them. */
  const [lostName, setLostName] = useState('')
  // Whoever sends one person somewhere mostly sends others, too.
  const [isPlacing, setPlacing] = useState(false)
  // Stands below the hooks, because React needs the same hooks in the same order on every render,
  // with or without a table.
  if (!table) return <p role="status">Loading…</p>

  // Starts a plain form without `like`, or a copy with it. The lost name has to go, or the message
  // about an earlier removal would stand above an unrelated form.
  const write = (like?: Npc) => {
    setTemplate(like)
    setLostName('')
    open('new')
  }
  // The draft gets an id of its own, so it no longer carries that of the removed person, and the
  // `openId` built from the template’s id changes as well.
  const writeAgain = (name: string, draft: Npc) => {
    setTemplate({ ...draft, id: randomId() })
    setLostName(name)
    open('new', true)
  }
  const groupIds = seatStandpoints(table, seat)
  const services = groupBy(offeredServices(table), ({ npcId }) => npcId)
  // Filters and maps in one pass, as an empty array drops the person. The DM gets everybody, with
  // `isNear` false for those far away; a player gets just those who are near.
  const people = readWorld(table.journal.world).npcs.flatMap((npc): ListedNpc[] => {
    const isNear = npcPresentForGroups(npc, table, groupIds)
    return dm || isNear ? [{ npc, isNear, services: serviceNames(services.get(npc.id) ?? []) }] : []
  })
  // Searched among the listed people and not in the whole world, so a player’s link to somebody
  // far away opens no record.
  const shown = people.find(({ npc }) => npc.id === asked)
  const isNew = dm && asked === 'new'
  const isOpen = isNew || shown !== undefined
  // A rescued draft arrives as a template, too, but it is no copy, so a lost name keeps that word
  // out of the title.
  const title = template && !lostName ? 'New non-party NPC (copy)' : 'New non-party NPC'
  return (
    <>
      {dm && (
        <FeatureActions>
          {/* What is being written about somebody new stays, a copy as well. */}
          <Button variant={isOpen ? 'secondary' : 'primary'} className="as-icon" onClick={() => isNew || write()}>
            <Plus className="ico" aria-hidden />
            <span>Create non-party NPC</span>
          </Button>
        </FeatureActions>
      )}
      {/* In the middle of a talk, the party travels on or the DM takes somebody away. Letters stay, below. */}
      {!dm && asked && !shown && !findById(readWorld(table.journal.world).conversations, sought) && (
        <p role="status" className="banner">
          Whoever you wanted to talk to isn’t here now.
        </p>
      )}
      <ListWithRecord
        name="People & NPCs"
        openId={isNew ? `new ${template?.id ?? ''}` : shown?.npc.id}
        title={isNew ? title : `${shown?.npc.name}, conversation`}
        onClose={() => open()}
        list={
          people.length > 0 ? (
            <PeopleRegister table={table} people={people} openId={shown?.npc.id} onOpen={open} />
          ) : dm ? (
            <EmptyState
              icon={<FantasyIcon ui="People" size={40} className="fantasy-icon--plain" />}
              title="Nobody to meet yet"
              body="Create the people of your world one by one, or import a whole village below."
            />
          ) : (
            <p className="hint">No NPCs are available at this location.</p>
          )
        }
      >
        {isNew && (
          <>
            <RecordHead title={title} onClose={() => open()}>
              {lostName && (
                <ErrorLine>
                  {lostName} was removed elsewhere. What you wrote is kept here: create them again, or close this.
                </ErrorLine>
              )}
            </RecordHead>
            <NpcEditor table={table} template={template} onDone={(id) => open(id, true)} />
          </>
        )}
        {shown && (
          <NpcRecord
            {...shown}
            table={table}
            isPlacing={isPlacing}
            onPlacing={setPlacing}
            onClose={() => open()}
            onDuplicate={() => write(duplicateNpc(shown.npc, table))}
            onLost={(draft) => writeAgain(shown.npc.name, draft)}
          />
        )}
      </ListWithRecord>
      {!isOpen && (
        <>
          {!dm && <TalkFromAfar table={table} here={people.map(({ npc }) => npc)} asked={asked} />}
          {dm && (
            <div className="people-more">
              <NpcImport table={table} />
              <CompanionFunds journal={table.journal} />
            </div>
          )}
          <p className="small hint">
            Meet people{' '}
            {here?.currentLocationId ? `at ${locationLabel(here, here.currentLocationId)}` : 'wherever you are'}. The DM
            speaks for NPCs unless a player character is assigned as their controller.
          </p>
        </>
      )}
    </>
  )
}

interface TalkFromAfarProps {
  table: CampaignTable
  /**
   * Whom the register lists already; conversations with them are left out of this section.
   */
  here: readonly Npc[]
  /** The NPC that a link leads to. */
  asked: string
}

/** What a player's characters have from people elsewhere: letters, and all that they paid to hear. */
function TalkFromAfar({ table, here, asked }: TalkFromAfarProps) {
  const seat = useSeat()
  const { npcs, conversations } = readWorld(table.journal.world)
  // Somebody whose record is gone isn’t in `here` either, so what they said stays readable.
  const threads = conversations.filter(({ npcId }) => !findById(here, npcId))
  if (threads.length === 0) return null
  return (
    <section className="grid gap-2">
      <h2 className="subheading">Letters & what people told you</h2>
      {[...new Set(threads.map(({ npcId }) => npcId))].map((npcId) => {
        // Names come from the purses, so even somebody missing from `npcs` keeps theirs while
        // their purse exists.
        const name = findById(table.purses, npcId)?.name ?? 'Somebody'
        // Undefined when the record isn’t in the world, and then nobody may answer for them in the
        // threads below.
        const npc = findById(npcs, npcId)
        return (
          <FoldSection key={npcId} title={name} {...(npcId === asked && { anchorId: 'npc-messages' })}>
            {threads
              .filter((thread) => thread.npcId === npcId)
              .map((thread) => (
                <NpcThread
                  key={thread.id}
                  npc={{ id: npcId, name }}
                  character={findById(table.purses, thread.purseId) ?? { id: thread.purseId, name: 'Somebody' }}
                  thread={thread}
                  isHere={false}
                  mayAnswer={npc !== undefined && controlsNpc(npc, seat)}
                />
              ))}
          </FoldSection>
        )
      })}
    </section>
  )
}
