import { useLocation } from '@tanstack/react-router'
import { useEffect, useRef, useState } from 'react'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import { useMarketHere } from '#ledger/use-standpoints.ts'
import { groupBy } from '#model/base/group-by.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { controlsNpc, npcPresentForGroups } from '#model/rules/npcs/npc-presence.ts'
import { offeredServices, serviceNames } from '#model/rules/services/offered-services.ts'
import { seatStandpoints } from '#model/rules/party/group-members.ts'
import { CharacterPlacementPanel } from '#party/placement/character-placement-panel.tsx'
import type { FeatureProps } from '#shell/features/feature-screen.tsx'
import { AppLink } from '#shell/links/app-link.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Disclosure } from '#ui/controls/disclosure.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { CompanionFunds } from './companion-funds.tsx'
import { NpcCard } from './npc-card.tsx'
import { duplicateNpc, NpcEditor } from './npc-editor.tsx'
import { NpcImport } from './npc-import.tsx'
import { NpcInteraction } from './npc-interaction.tsx'
import { NpcThread } from './npc-thread.tsx'
import './people.css'

/** Whom the DM prepares: somebody new, perhaps after a template, or an NPC to be changed. */
type Edited = { npc?: Npc; template?: Npc }

const wholeTable = (table: CampaignTable) => table

/** The people of the world: the DM brings them in, and whoever is near can be talked to. */
export function LocationNpcs({ dm }: FeatureProps) {
  const table = useLedgerValue(wholeTable)
  const seat = useSeat()
  const here = useMarketHere()
  const asked = useLocation({ select: ({ search }) => (search as { npc?: string }).npc ?? '' })
  const [focus, setFocus] = useState({ asked, id: asked })
  const [edited, edit] = useState<Edited>()
  if (focus.asked !== asked) setFocus({ asked, id: asked })
  if (!table) return <p role="status">Loading…</p>

  const market = readMarket(table.journal.market)
  const groupIds = seatStandpoints(table, seat)
  const isNear = (npc: Npc) => npcPresentForGroups(npc, table, groupIds)
  const listed = readWorld(table.journal.world).npcs.filter((npc) => dm || isNear(npc))
  const services = groupBy(offeredServices(table), ({ npcId }) => npcId)
  const servicesOf = (npc: Npc) => serviceNames(services.get(npc.id) ?? [])
  const focused = findById(listed, focus.id)
  const others = listed.filter((npc) => npc !== focused)
  const focusOn = (id: string) => setFocus({ asked, id })
  const cards = others.map((npc) => (
    <NpcCard
      key={npc.id}
      table={table}
      npc={npc}
      isNear={isNear(npc)}
      services={servicesOf(npc)}
      onInteract={() => focusOn(npc.id)}
      onConfigure={() => edit({ npc })}
      onDuplicate={() => edit({ template: duplicateNpc(npc) })}
    />
  ))
  return (
    <>
      <p className="max-w-3xl">
        Meet people {here?.currentLocationId ? `at ${locationLabel(here, here.currentLocationId)}` : 'wherever you are'}
        . The DM speaks for NPCs unless a player character is assigned as their controller.
      </p>
      <div className="people-tools">
        <SearchSelect
          label="Find an NPC"
          value={focused?.id ?? ''}
          options={[
            { value: '', label: 'Choose an NPC' },
            ...listed.map((npc) => ({
              value: npc.id,
              label: `${npc.name} · ${locationLabel(market, npc.locationId)}`,
              detail: [servicesOf(npc), npc.description.slice(0, 400)].filter(Boolean).join(' · '),
            })),
          ]}
          onChange={focusOn}
        />
        {dm && <Button onClick={() => edit({})}>Create non-party NPC</Button>}
        <AppLink href="/features/trading" className="link">
          Open Trading & Barter <span className="arrow">→</span>
        </AppLink>
      </div>
      {edited && (
        <NpcEditor
          key={edited.npc?.id ?? edited.template?.id ?? 'new'}
          {...edited}
          table={table}
          close={() => edit(undefined)}
        />
      )}
      {focused && (
        <FocusedNpc key={focused.id} name={focused.name}>
          <NpcInteraction npc={focused} table={table} />
          {dm && (
            <FoldSection title="Character locations & downtime">
              <CharacterPlacementPanel npcId={focused.id} />
            </FoldSection>
          )}
        </FocusedNpc>
      )}
      {focused && others.length > 0 ? (
        <Disclosure summary={`Other people here (${others.length})`}>
          <ul className="people">{cards}</ul>
        </Disclosure>
      ) : (
        others.length > 0 && <ul className="people">{cards}</ul>
      )}
      {listed.length === 0 && <p className="hint">No NPCs are available at this location.</p>}
      {!dm && <TalkFromAfar table={table} here={listed} asked={asked} />}
      {dm && <NpcImport table={table} />}
      {dm && <CompanionFunds journal={table.journal} />}
    </>
  )
}

interface TalkFromAfarProps {
  table: CampaignTable
  here: readonly Npc[]
  /** The NPC that a link leads to. */
  asked: string
}

/** What a player's characters have from people elsewhere: letters, and all that they paid to hear. */
function TalkFromAfar({ table, here, asked }: TalkFromAfarProps) {
  const seat = useSeat()
  const { npcs, conversations } = readWorld(table.journal.world)
  const threads = conversations.filter(({ npcId }) => !findById(here, npcId))
  if (threads.length === 0) return null
  return (
    <section className="grid gap-2">
      <h2 className="subheading">Letters & what people told you</h2>
      {[...new Set(threads.map(({ npcId }) => npcId))].map((npcId) => {
        const name = findById(table.purses, npcId)?.name ?? 'Somebody'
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

/** Whoever is chosen comes into view, and a screen reader goes on there. */
function FocusedNpc({ name, children }: { name: string; children: React.ReactNode }) {
  const region = useRef<HTMLElement>(null)
  useEffect(() => {
    region.current?.focus({ preventScroll: true })
    if (window.location.hash) return undefined
    // A link that was followed first brings its page to the top.
    const frame = requestAnimationFrame(() => region.current?.scrollIntoView({ block: 'start' }))
    return () => cancelAnimationFrame(frame)
  }, [])
  return (
    <section ref={region} tabIndex={-1} aria-label={`${name}, conversation`} className="grid scroll-mt-24 gap-6">
      {children}
    </section>
  )
}
