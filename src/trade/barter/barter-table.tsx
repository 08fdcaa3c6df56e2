import { useLocation } from '@tanstack/react-router'
import { Plus } from 'lucide-react'
import { useContext, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import type { BarterTrade } from '#model/records/npcs/barter-trade.ts'
import { shownTrades } from '#model/rules/npcs/barter/barter-table.ts'
import { FeatureActions, type FeatureProps } from '#shell/features/feature-screen.tsx'
import { ArrowLink } from '#shell/links/arrow-link.tsx'
import { useChangeSearch } from '#shell/links/use-change-search.ts'
import { Button } from '#ui/controls/button.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { FantasyIcon } from '#ui/icons/fantasy-icon.tsx'
import { ScrollBoxContext } from '#ui/lists/scroll-box.ts'
import { EmptyState } from '#ui/messages/empty-state.tsx'
import { Waits } from '#ui/messages/waits.tsx'
import { useKeptFocus } from '#ui/use-kept-focus.ts'
import { BarterQueue, NpcBarterDesk, waitingAttempts } from '#world/desk/npc-barter-desk.tsx'
import { BarterOfferEditor } from './barter-offer-editor.tsx'
import { PendingOffers, TradeHistory } from './barter-offers.tsx'
import './barter.css'

/** Where characters, and people of the world, lay coins and goods on the table. */
export function BarterTable({ dm }: FeatureProps) {
  const table = useTable()
  const seat = useSeat()
  /** To whom somebody wants to make an offer who comes from their page. */
  const askedId = useLocation({ select: ({ search }) => (search as { npc?: string }).npc })
  const [partnerId] = useState(askedId)
  const changeSearch = useChangeSearch()
  // Whoever comes back later, or loads the page anew, looks for the answer.
  const forget = useEffectEvent(() => askedId !== undefined && changeSearch({ npc: undefined }))
  useEffect(() => void forget(), [])
  /** The answered offer stays as it was opened: if others decide it meanwhile, the trays are still there. */
  const [editing, edit] = useState<{ offer?: BarterTrade } | undefined>(partnerId === undefined ? undefined : {})
  const [decidedId, setDecided] = useState<string>()
  const isWriting = editing !== undefined
  const leave = useWayBack(isWriting)
  if (!table) return <Waits />
  const trades = shownTrades(table, seat)
  // The latest come last: on top, they would push the others away under a finger that is about to accept one.
  const pending = trades.filter(({ status }) => status === 'pending')
  const decided = trades.filter(({ status }) => status !== 'pending').toReversed()
  const asked = dm ? waitingAttempts(table) : []
  const isQuiet = pending.length === 0 && asked.length === 0
  const write = (offer?: BarterTrade) => {
    leave()
    setDecided(undefined)
    edit(offer ? { offer } : {})
  }
  const wayToNpcs = <ArrowLink href="/features/npcs">Find nearby NPCs</ArrowLink>
  return (
    <>
      <FeatureActions>
        <Button
          variant={asked.length > 0 ? 'secondary' : 'primary'}
          className="as-icon"
          hidden={isWriting}
          onClick={() => write()}
        >
          <Plus className="ico" aria-hidden />
          <span>New barter offer</span>
        </Button>
      </FeatureActions>
      {editing && (
        <BarterOfferEditor
          key={editing.offer?.id ?? 'new'}
          table={table}
          offer={editing.offer}
          partnerId={partnerId}
          close={() => edit(undefined)}
        />
      )}
      {/* What was opened and typed there waits until the offer is written. */}
      <div className="barter-page" hidden={isWriting}>
        {dm && <BarterQueue table={table} waiting={asked} />}
        <PendingOffers table={table} offers={pending} onCounter={write} decidedId={decidedId} onDecide={setDecided}>
          {isQuiet && (
            <EmptyState
              className="barter-empty"
              icon={<FantasyIcon ui="Barter" size={56} className="fantasy-icon--plain" />}
              title="No pending barter offers."
              body={
                <>
                  Offer coins, goods or property deeds. The recipient can accept, decline or counter. Nothing moves
                  until the current recipient accepts the reviewed offer.
                </>
              }
              action={
                <>
                  {dm && <p>No NPC offers are waiting for you.</p>}
                  {wayToNpcs}
                </>
              }
            />
          )}
        </PendingOffers>
        <section aria-label="Trade history and rules" className="border-t border-ruled">
          {(dm || decided.length > 0) && <TradeHistory table={table} offers={decided} />}
          <FoldSection look="line" title="What can be traded?">
            <p className="small hint">
              Stored, in-transit, reserved and service items cannot be bartered. Properties with active obligations
              require the existing DM handover process. Offered lots are checked again at acceptance.
            </p>
          </FoldSection>
        </section>
        <NpcBarterDesk table={table} wayToNpcs={!isQuiet && wayToNpcs} />
      </div>
    </>
  )
}

/** While something else takes the screen: whoever comes back finds it where they left, with the focus. */
function useWayBack(isAway: boolean): () => void {
  const box = useContext(ScrollBoxContext)
  const place = useRef<number>(undefined)
  const keepFocus = useKeptFocus(isAway)
  useLayoutEffect(() => {
    if (place.current === undefined) return
    const screen = box ?? document.documentElement
    screen.scrollTo({ top: isAway ? 0 : place.current })
  }, [box, isAway])
  return () => {
    place.current = (box ?? document.documentElement).scrollTop
    keepFocus()
  }
}
