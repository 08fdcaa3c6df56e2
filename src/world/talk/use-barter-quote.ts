import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { failureText } from '#platform/failure-text.ts'
import { useRoomLink, useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { type BarterOffer, playerBarterQuote, quoteNpcBarter } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { loadMapNews } from '#rooms/resume-room.ts'
import type { QuoteState } from './replies.ts'

const idle: QuoteState = { status: 'idle' }
const loading: QuoteState = { status: 'loading' }
/** So long an offer rests before the room is asked about it. */
const restingTime = 250

/** How an NPC would take an offer. In a room, only the server knows its rules; everywhere else they are here. */
export function useBarterQuote(table: CampaignTable, offer: BarterOffer | undefined): QuoteState {
  const seat = useSeat()
  const { joined } = useRoomLink()
  const isRemote = joined && seat.role === 'player'
  const { role, purseIds } = seat
  const text = offer ? JSON.stringify(offer) : ''
  const own = useMemo((): QuoteState => {
    if (isRemote || !text) return idle
    try {
      const actor = { id: 'local', name: '', role, purseIds }
      return { status: 'ready', quote: playerBarterQuote(quoteNpcBarter(table, actor, JSON.parse(text))) }
    } catch (error) {
      return { status: 'error', message: failureText(error, 'Offer unavailable.') }
    }
  }, [isRemote, text, table, role, purseIds])

  const { journal, holdings } = table
  const [answer, setAnswer] = useState<{ text: string; state: QuoteState }>()
  const ask = useEffectEvent(async (isLeft: () => boolean) => {
    const show = (state: QuoteState) => {
      if (!isLeft()) setAnswer({ text, state })
    }
    try {
      const { requestNpcBarterQuote } = await loadMapNews()
      show({ status: 'ready', quote: await requestNpcBarterQuote(JSON.parse(text)) })
    } catch (error) {
      show({ status: 'error', message: failureText(error, 'The odds could not be checked.') })
    }
  })
  useEffect(() => {
    if (!isRemote || !text) return undefined
    let isLeft = false
    const timer = setTimeout(() => void ask(() => isLeft), restingTime)
    return () => {
      isLeft = true
      clearTimeout(timer)
    }
  }, [isRemote, text, journal, holdings])
  if (!isRemote || !text) return own
  // While others play on, the last odds stay until the new ones are there; the offer itself is judged once more.
  return answer?.text === text ? answer.state : loading
}
