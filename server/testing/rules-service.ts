import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Open5eKind } from '#contract/open-rules/open5e-search.ts'

/** What the service does with a request. */
export interface Reply {
  status?: number
  /** The header `Retry-After`. */
  wait?: string
  body?: unknown
  text?: string
  /** Ends in the middle of its answer, never or at once. */
  does?: 'hang' | 'break'
}

export interface RulesService {
  origin: string
  /** What it was asked, in order. */
  asked: URL[]
  close(): void
}

/** Stands in for the service of the open rules, which tests never ask. */
export async function startRulesService(replyTo: (asked: URL) => Reply = rulesPage): Promise<RulesService> {
  const asked: URL[] = []
  const service = createServer((request, response) => {
    const address = new URL(request.url ?? '', 'http://127.0.0.1')
    asked.push(address)
    const { status = 200, wait, body, text = JSON.stringify(body), does } = replyTo(address)
    if (does === 'break') return void request.socket.destroy()
    response.writeHead(status, wait === undefined ? {} : { 'retry-after': wait })
    if (does === 'hang') response.write('{"results": [')
    else response.end(text)
  })
  await new Promise<void>((done) => void service.listen(0, '127.0.0.1', done))
  return {
    origin: `http://127.0.0.1:${(service.address() as AddressInfo).port}`,
    asked,
    close() {
      service.closeAllConnections()
      service.close()
    },
  }
}

interface RulesRecord {
  name: string
  [field: string]: unknown
}

type Sections = Partial<Record<Open5eKind, readonly RulesRecord[]>>

/** Answers as the service does: the section's entries of the asked document, at most a hundred at a time. */
export function rulesPage({ pathname, searchParams }: URL, sections: Sections = fewRules): Reply {
  const kind = /^\/v2\/(\w+)\/$/.exec(pathname)?.[1] as Open5eKind
  const records = sections[kind]
  if (!records) return { status: 404 }
  const edition = searchParams.get('document__key__in') ?? ''
  const length = Math.min(Number(searchParams.get('limit')), 100)
  const end = Number(searchParams.get('page')) * length
  const results = records.slice(end - length, end).map((record) => ({
    key: `${edition === 'srd-2014' ? 'srd' : edition}_${record.name.toLowerCase().replaceAll(/\W+/g, '-').replace(/-$/, '')}`,
    document: { key: edition, name: 'System Reference Document' },
    desc: '',
    ...record,
  }))
  return {
    body: { count: records.length, next: end < records.length ? 'https://rules.example/?page=next' : null, results },
  }
}

/** Enough of each section to play with, and of the spells more than fit on a page. */
const fewRules: Sections = {
  items: [
    { name: 'Longsword', category: { name: 'Weapon', key: 'weapon' }, cost: '15.00', weight: '3.000' },
    { name: 'Rope, hempen (50 feet)', category: { name: 'Adventuring Gear' }, cost: '1.00', weight: '10.000' },
    { name: 'Rope, silk (50 feet)', category: { name: 'Adventuring Gear' }, cost: '10.00', weight: '5.000' },
    { name: 'Arrow', category: { name: 'Ammunition' }, cost: '0.05', weight: '0.050' },
    { name: 'Curious coin', category: { name: 'Adventuring Gear' }, cost: '0.00', weight: '0.000' },
  ],
  magicitems: [
    {
      name: 'Potion of Healing',
      category: { name: 'Potion', key: 'potion' },
      rarity: { name: 'Common', key: 'common' },
      desc: 'Whoever drinks this **red** liquid regains 2d4 + 2 hit points.',
    },
    {
      name: 'Bag of Holding',
      category: { name: 'Wondrous Item', key: 'wondrous-item' },
      rarity: { name: 'Uncommon', key: 'uncommon' },
      desc: 'It holds more than it seems to.',
    },
  ],
  spells: [
    {
      name: 'Invisibility',
      level: 2,
      school: { name: 'Illusion', key: 'illusion' },
      casting_time: 'action',
      range_text: 'Touch',
      duration: '1 hour',
      concentration: true,
      desc: 'A creature that you touch can’t be seen until it attacks or casts a spell.',
    },
    ...Array.from({ length: 130 }, (_, index) => ({
      name: `Ward of the ${index + 1}. hour`,
      level: index % 10,
      school: { name: 'Abjuration', key: 'abjuration' },
      casting_time: '10minutes',
      range_text: 'Self',
      duration: '24 hours',
      desc: 'It keeps watch.',
    })),
  ],
  creatures: [
    {
      name: 'Wolf',
      type: { name: 'Beast' },
      size: { key: 'medium', name: 'Medium' },
      armor_class: 13,
      hit_points: 11,
      challenge_rating: '0.25',
      experience_points: 50,
      modifiers: { dexterity: 2 },
      traits: [{ name: 'Keen', desc: 'It smells.' }],
      actions: [{ name: 'Bite', desc: 'It bites.' }],
      environments: [{ name: 'Forest' }, { name: 'Hills' }],
    },
  ],
  conditions: [{ name: 'Blinded', desc: '* It can’t see.\n* Attacks against it have advantage.' }],
}
