/*
 * Shows a conversation between one player character and an NPC: a log of spoken lines above, a
 * list of replies below. The outer component works out who may speak and remounts the inner one
 * when the speaker changes, so log and branch start afresh. Inside, `branch` decides which replies
 * are offered, unless the barter side has an offer open, whose replies go first. A chosen reply
 * runs through `act`, which adds words to the log, moves the branch and hands barter and service
 * acts to their hooks. Both hooks share one command form, so busy state and error text belong to
 * the conversation as a whole.
 */
import { clsx } from 'clsx'
import { useEffect, useRef, useState } from 'react'
import { useSeat } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Npc } from '#model/records/npcs/npc.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import {
  type BarterLineKey,
  noTradeReason,
  npcBarterLine,
  npcTradesAlone,
} from '#model/rules/npcs/barter/barter-lines.ts'
import { persuasionModifier } from '#model/rules/npcs/barter/barter-odds.ts'
import { readNpcBarter } from '#model/rules/npcs/barter/quote-npc-barter.ts'
import { npcPresentForGroups } from '#model/rules/npcs/npc-presence.ts'
import { seatStandpoints } from '#model/rules/party/group-members.ts'
import { useMediaQuery } from '#platform/use-media-query.ts'
import { useCommandForm } from '#shell/use-command-form.ts'
import { reportFault } from '#ui/controls/report-fault.ts'
import { Select } from '#ui/controls/select.tsx'
import { Person } from '#ui/icons/person.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { ConversationLog } from './conversation-log.tsx'
import type { ConversationLine, Report } from './lines.ts'
import { OfferCounter } from './offer-counter.tsx'
import { useTalkingWith } from './talking-with.ts'
import { farewell, type Reply, type ReplyAct } from './replies.ts'
import { ReplyList } from './reply-list.tsx'
import { HireForm } from './services/hire-form.tsx'
import { noCharacter } from './services/entries.ts'
import { OrderForm } from './services/order-form.tsx'
import { useServices } from './services/use-services.ts'
import { useBarter } from './use-barter.ts'
import { WhyAdd } from './why-add.tsx'
import './talk.css'

interface NpcConversationProps {
  npc: Npc
  table: CampaignTable
  /** Follows the last words, where the conversation is a panel that closes. */
  onFarewell?: () => void
  /** Name and face stand above already. */
  isIntroduced?: boolean
}

/** What was said here; an offer or an order stands in it by its id, and is told anew from its record at every look. */
type Said = ConversationLine | { kind: 'report'; key: string; id: string }

/**
 * `left` is the state after a farewell: the conversation stays mounted and offers a single reply
 * that leads back to `hub`.
 */
type Branch = 'hub' | 'barter' | 'services' | 'left'

/** A party character stands before somebody's counter, talks and haggles. */
export function NpcConversation(props: NpcConversationProps) {
  const seat = useSeat()
  useTalkingWith(props.npc.id)
  // The DM may speak for any party character in the table, a player for those listed in their
  // seat. Non-party purses and those under NPC control are left out for both.
  const speakers = props.table.purses.filter(
    ({ id, kind, nonParty, control }) =>
      kind === 'character' && !nonParty && control !== 'npc' && (seat.role === 'dm' || seat.purseIds.includes(id)),
  )
  const [chosenId, choose] = useState('')
  // Falls back to the first speaker until somebody is chosen, and again if the chosen one drops
  // out of the list. With no speakers at all it is undefined, which `Talk` has to cope with.
  const character = findById(speakers, chosenId) ?? speakers[0]
  // Somebody else begins another conversation.
  return <Talk key={character?.id} {...props} character={character} speakers={speakers} onSpeaker={choose} />
}

interface TalkProps extends NpcConversationProps {
  character: Purse | undefined
  speakers: readonly Purse[]
  onSpeaker: (id: string) => void
}

function Talk({ npc, table, onFarewell, isIntroduced = false, character, speakers, onSpeaker }: TalkProps) {
  const seat = useSeat()
  const state = readNpcBarter(readWorld(table.journal.world))
  const lineOf = (key: BarterLineKey) => npcBarterLine(npc, state.rules, key)
  // The greeting must stay the first entry, because `composeLog` sets it apart and puts waiting
  // reports right after it. The initialiser runs once per mount, so its text does not follow later
  // changes to the rules.
  const [said, setSaid] = useState<readonly Said[]>(() => [{ kind: 'npc', key: 'greet-0', text: lineOf('greet') }])
  const [branch, setBranch] = useState<Branch>('hub')
  const form = useCommandForm({ done: '', failed: "That didn't work. Your offer is kept." })
  const isStill = useMediaQuery('(prefers-reduced-motion: reduce)')
  const leaving = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Clears the pending farewell on unmount, which also happens when another speaker is picked, so
  // `onFarewell` is not called for a conversation that is gone.
  useEffect(() => () => clearTimeout(leaving.current), [])

  // Appends lines with keys counted from the current length: with 3 entries in the log, two new
  // lines become `said-3` and `said-4`. The updater form lets two calls in a row build on one
  // another.
  const speak = (...lines: readonly ({ kind: 'pc'; text: string; tag?: string } | { kind: 'npc'; text: string })[]) =>
    setSaid((all) => {
      // What is tried once more, after a dropped connection or with a second press, was said already.
      const [last, first] = [all.at(-1), lines[0]]
      // Compares the last logged line with the first new one, so the same words are logged again
      // once the NPC has answered in between. The tag counts too: equal words under another tag
      // are news.
      const isSaid = last?.kind === 'pc' && first?.kind === 'pc' && last.text === first.text && last.tag === first.tag
      const news = isSaid ? lines.slice(1) : lines
      return [...all, ...news.map((line, index) => ({ ...line, key: `said-${all.length + index}` }))]
    })
  // An id stands in the log once. Reporting it again takes the earlier entry out and puts it at
  // the end, so its account follows the latest words.
  const report = (id: string) =>
    setSaid((all) => [
      ...all.filter((line) => line.kind !== 'report' || line.id !== id),
      { kind: 'report', key: `report-${id}`, id },
    ])
  const barter = useBarter({
    table,
    npc,
    character,
    isHaggling: branch === 'barter',
    form,
    report,
    // Moves to the barter branch from wherever the talk stands, which also turns `isHaggling` true
    // on the next render.
    onAnswer: () => setBranch('barter'),
  })
  const services = useServices({ table, npc, character, form, report })

  // An open attempt overrides the branch, even after a farewell, so its answer can't be passed
  // over by going elsewhere in the talk.
  const replies = barter.openReplies ?? repliesOf()
  function repliesOf(): Reply[] {
    if (branch === 'left') return [{ text: `Talk to ${npc.name} again`, act: { do: 'again' } }]
    if (branch === 'services') return services.replies
    if (branch === 'barter') return barter.replies
    const isHere = npcPresentForGroups(npc, table, seatStandpoints(table, seat))
    return hubReplies(npc, isHere, character !== undefined, services.reply)
  }

  // Runs only from events, after the render is complete, which is why it can use `section`,
  // declared further down.
  const act = async (choice: ReplyAct) => {
    // Words that were refused go with the refusal: “[Pay 50 gp]” would read as paid.
    if (form.error) setSaid((all) => (all.at(-1)?.kind === 'pc' ? all.slice(0, -1) : all))
    form.hush()
    // Holds back offers and orders alone, when `reportFault` finds something in the section. It
    // stands before the switch, so a stopped reply logs no words and leaves the branch as it was.
    if ((choice.do === 'offer' || choice.do === 'order') && reportFault(section.current)) return undefined
    switch (choice.do) {
      case 'barter':
        speak(
          { kind: 'pc', text: "I'd like to make you an offer.", tag: 'Barter' },
          { kind: 'npc', text: lineOf('barter') },
        )
        setBranch('barter')
        return barter.showOffer(true)
      case 'leave-barter':
        speak({ kind: 'pc', text: 'Never mind.' }, { kind: 'npc', text: lineOf('greet') })
        setBranch('hub')
        return barter.showOffer(false)
      case 'again':
        speak({ kind: 'npc', text: lineOf('greet') })
        return setBranch('hub')
      case 'farewell':
        speak({ kind: 'pc', text: 'Farewell.' }, { kind: 'npc', text: lineOf('bye') })
        setBranch('left')
        barter.showOffer(false)
        // Leaves the NPC's goodbye on screen for 900 ms before the panel closes, or closes without
        // that pause under reduced motion. Without `onFarewell` nothing closes and the `left`
        // branch stays.
        if (onFarewell) leaving.current = setTimeout(onFarewell, isStill ? 0 : 900)
        return undefined
      // These four log no words here and leave the branch alone; `useBarter` does the rest.
      case 'toggle-offer':
      case 'sweeten':
      case 'offer':
      case 'answer':
        return barter.act(choice)
      // What remains are the service acts, which bring their own words and answer, either of which
      // may be missing.
      default: {
        const { said: words, answer: reply } = choice
        speak(
          ...(words ? [{ kind: 'pc', ...words } as const] : []),
          ...(reply ? [{ kind: 'npc', text: reply } as const] : []),
        )
        if (choice.do === 'leave-services') speak({ kind: 'npc', text: lineOf('greet') })
        // Any service act except leaving leads to the services branch, so opening it from the hub
        // needs no case of its own.
        setBranch(choice.do === 'leave-services' ? 'hub' : 'services')
        return services.act(choice)
      }
    }
  }

  const section = useReplyKeys()
  const stage = useRef<HTMLDivElement>(null)
  const { counter, offer, quote } = barter
  // Outside the services branch both are undefined, so a form that was begun there is not shown
  // beside other replies.
  const { order, hire } = branch === 'services' ? services : {}
  const { cha } = persuasionModifier(table, character?.id ?? '')
  return (
    <section ref={section} aria-label={`Talk to ${npc.name}`} className="talk">
      <div ref={stage} className={clsx('talk-stage', isIntroduced && 'is-introduced')}>
        {!isIntroduced && (
          <>
            <Person name={npc.name} portrait={npc.portrait} />
            <div className="talk-plate">
              <p className="heading">{npc.name}</p>
              <p className="small hint">{npc.description.split('\n')[0]?.slice(0, 120)}</p>
            </div>
          </>
        )}
        <ConversationLog
          npc={npc.name}
          character={character?.name ?? 'You'}
          lines={composeLog(said, [...barter.reports, ...services.reports])}
          isLive
          rollingId={barter.rollingId}
        />
      </div>
      {counter && (
        <OfferCounter npc={npc.name} {...counter} quote={quote.status === 'ready' ? quote.quote : undefined} />
      )}
      {order && character && <OrderForm order={order} table={table} npc={npc.name} payer={character} />}
      {hire && <HireForm hire={hire} />}
      {offer && character && <WhyAdd {...{ table, npc, character, offer, quote, isDm: seat.role === 'dm' }} />}
      <div className="talk-near">
        <div className="talk-you">
          {character && <Person name={character.name} portrait={character.portrait} />}
          <div>
            <p className="font-semibold">{speakers.length > 1 ? 'Speaking as' : character?.name}</p>
            {character && <p className="small hint">{cha === null ? 'No character sheet' : `Charisma ${cha}`}</p>}
          </div>
          {speakers.length > 1 && (
            <Select aria-label="Speaking as" options={speakers} value={character?.id} onChange={onSpeaker} />
          )}
        </div>
        <div className="talk-answers">
          <ReplyList
            replies={replies}
            isBusy={form.isBusy}
            onChoose={(choice) => void act(choice)}
            heard={counter || order || hire ? undefined : stage}
          />
          <ErrorLine>{form.error}</ErrorLine>
        </div>
      </div>
    </section>
  )
}

/** A digit chooses the reply of that number, wherever the focus is on the way to the conversation. */
function useReplyKeys() {
  const section = useRef<HTMLElement>(null)
  // The listener is added once per mount and looks the section up at each key press, so it needs
  // no dependencies.
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      // Without Shift the physical key counts: the French key that writes “&” has the code
      // `Digit1` and gives 1. With Shift the written character counts, so “!” on a US keyboard
      // chooses nothing. Number pad keys don't match the pattern and fall back to `event.key`.
      const { target, code, shiftKey } = event
      // French keyboards write their digits only with Shift.
      const key = shiftKey ? event.key : (/^Digit(.)$/.exec(code)?.[1] ?? event.key)
      const { current } = section
      if (!/^[1-9]$/.test(key) || event.ctrlKey || event.metaKey || event.altKey) return
      // Digits typed into a field, such as a coin amount, must stay there and not choose a reply.
      if (!current || !(target instanceof Element) || target.closest('input, textarea, select')) return
      // Passes when the focus is inside the section or on something that contains it, such as the
      // body when nothing has focus. A control elsewhere on the page keeps its digits.
      if (!target.contains(current) && !current.contains(target)) return
      // Folded away, it says nothing.
      if (current.closest('[hidden]')) return
      // Counts in document order: key 3 takes index 2. A number past the end finds nothing, and
      // the key keeps its usual effect because `preventDefault` comes later.
      const reply = current.querySelectorAll('[data-reply]')[Number(key) - 1]
      if (!(reply instanceof HTMLElement)) return
      event.preventDefault()
      // A click serves replies that are links as well as those that carry an act.
      reply.click()
    }
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [])
  return section
}

function hubReplies(npc: Npc, isHere: boolean, hasCharacter: boolean, services: Reply): Reply[] {
  // The first obstacle wins: an NPC that doesn't trade alone gives that reason even when absent,
  // and a missing character is mentioned last. It blocks the barter reply only; shop and message
  // thread stay open.
  const cannot = !npcTradesAlone(npc)
    ? noTradeReason(npc)
    : !isHere
      ? `${npc.name} isn't here.`
      : hasCharacter
        ? undefined
        : noCharacter
  return [
    {
      tag: 'Barter',
      text: "I'd like to make you an offer.",
      ...(cannot !== undefined && { disabled: cannot }),
      act: { do: 'barter' },
    },
    {
      tag: 'Shop',
      text: "What's for sale around here?",
      note: "Opens the Market's shops at the party's location.",
      href: '/market',
    },
    services,
    {
      tag: 'Talk',
      text: 'Can I ask you something?',
      note: 'Your message thread with this NPC. The DM (or a controller) replies.',
      href: `/features/npcs?npc=${encodeURIComponent(npc.id)}#npc-messages`,
    },
    farewell,
  ]
}

/** First the greeting, then what waits from an earlier visit, then all that was said here. */
function composeLog([first, ...rest]: readonly Said[], reports: readonly Report[]): ConversationLine[] {
  // Ids that already have a place in the talk. With the greeting, a spoken line and report b in
  // the log, and reports a and b on record, the order is greeting, a, spoken line, b. An id
  // without a record adds no lines.
  const placed = new Set(rest.flatMap((line) => (line.kind === 'report' ? line.id : [])))
  return [
    ...(first && first.kind !== 'report' ? [first] : []),
    ...reports.filter(({ id }) => !placed.has(id)).flatMap(({ lines }) => lines),
    ...rest.flatMap((line) => (line.kind === 'report' ? (findById(reports, line.id)?.lines ?? []) : line)),
  ]
}
