import { useLocation } from '@tanstack/react-router'
import { useEffect, useEffectEvent, useReducer, useRef } from 'react'
import { toast } from '#platform/toasts.ts'
import { reportCommand } from '#ledger/run.ts'
import { useRoomLink, useSeat, useTable } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ZoneRequest } from '#model/records/party/zone-request.ts'
import { accessibleMaps } from '#model/rules/maps/record-spots.ts'
import { placeKeyName } from '#model/rules/world/place-keys.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import { companyOf, requestCharacterName } from '../follow/tell-move.ts'
import { countVoteAt } from './count-vote.ts'

const time = new Intl.DateTimeFormat(undefined, { timeStyle: 'short' })

/** Tells a player on whatever screen of the votes in which they have a word. */
export function VoteNotifier() {
  const { purseIds } = useSeat()
  const { code } = useRoomLink()
  // Another game has other votes.
  return <Votes key={JSON.stringify([code, getActiveCampaignId(), purseIds])} purseIds={purseIds} />
}

/** Asks for the vote that others wait for, and tells what came of it until that is read. On the map, a card asks. */
function Votes({ purseIds }: { purseIds: readonly string[] }) {
  const table = useTable()
  // Between sessions nobody can vote: it waits until play goes on.
  const { viewOnly: isPaused = false } = useRoomLink()
  const isAtMaps = useLocation({ select: ({ pathname }) => pathname === '/maps' })
  const isOnMap = isAtMaps && table !== undefined && accessibleMaps(table, { role: 'player' }).length > 0
  const requests = table?.journal.world?.zoneRequests ?? []
  const open = requests.filter(({ status, mode }) => status === 'open' && mode === 'vote')
  const [refusals, countRefusal] = useReducer((count: number) => count + 1, 0)
  /** The votes that this player was asked for, and the messages about them. */
  const known = useRef(new Map<string, ZoneRequest>())
  const messages = useRef(new Map<string, string | number>())
  /** What players were told last: whether somebody is with them. */
  const told = useRef(new Map<string, boolean>())
  const dismiss = (key: string) => {
    const message = messages.current.get(key)
    if (message !== undefined) toast.dismiss(message)
    messages.current.delete(key)
  }

  const ask = (of: CampaignTable, { id: requestId, purseId, fromZone, deadline }: ZoneRequest) => {
    const vote = (choice: 'yes' | 'no') => async () => {
      const command = { kind: 'zone-vote', requestId, vote: choice } as const
      if (await reportCommand(command, { fallback: "That didn't go through. Try again." })) return
      messages.current.delete(requestId)
      countRefusal()
    }
    const message = toast(`${requestCharacterName(of, purseId)} wants to leave ${placeKeyName(of, fromZone)}`, {
      duration: Infinity,
      description: `The party votes${deadline === undefined ? '' : ` until ${time.format(deadline)}`}.`,
      className: 'toast-two-buttons',
      action: { label: 'Let them go', onClick: () => void vote('yes')() },
      cancel: { label: 'Keep together', onClick: () => void vote('no')() },
    })
    messages.current.set(requestId, message)
  }

  const tell = useEffectEvent(() => {
    if (!table) return
    const isTogether = (purseId: string) => {
      const { group } = companyOf(table, purseId)
      return purseIds.some((own) => companyOf(table, own).group === group)
    }
    // Who left may be back before anybody has read it.
    for (const [purseId, wasTogether] of told.current) if (isTogether(purseId) !== wasTogether) dismiss(purseId)
    const votes = open.filter(({ purseId, tally }) => !purseIds.includes(purseId) && tally?.mine !== undefined)
    for (const request of votes) {
      // What came of the last wish is old by now.
      if (!known.current.has(request.id)) dismiss(request.purseId)
      known.current.set(request.id, request)
      if (isOnMap || isPaused || request.tally?.mine) dismiss(request.id)
      else if (!messages.current.has(request.id)) ask(table, request)
    }
    for (const [id, { purseId }] of known.current) {
      if (votes.some((vote) => vote.id === id)) continue
      known.current.delete(id)
      dismiss(id)
      const name = requestCharacterName(table, purseId)
      const stays = isTogether(purseId)
      const text = stays ? `${name} stays with the party.` : `${name} left the party.`
      told.current.set(purseId, stays)
      messages.current.set(purseId, toast(text, { duration: Infinity }))
    }
  })
  useEffect(() => tell(), [table, isOnMap, isPaused, refusals])
  useEffect(() => {
    const { current } = messages
    return () => {
      for (const message of current.values()) toast.dismiss(message)
    }
  }, [])

  if (isOnMap || isPaused) return null
  return open.map(
    ({ id, deadline }) => deadline !== undefined && <VoteEnd key={id} requestId={id} deadline={deadline} />,
  )
}

/** Somebody has to have the vote counted, even if nobody looks at a map. */
function VoteEnd({ requestId, deadline }: { requestId: string; deadline: number }) {
  useEffect(() => countVoteAt(deadline, requestId), [deadline, requestId])
  return null
}
