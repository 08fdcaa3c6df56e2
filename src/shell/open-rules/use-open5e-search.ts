import { useLayoutEffect, useRef, useState } from 'react'
import type { Open5eQuery, Open5eResults } from '#contract/open-rules/open5e-search.ts'
import { open5eErrorMessage } from '#contract/open-rules/open5e.ts'
import { searchCampaignOpen5e } from '#ledger/search-campaign-open5e.ts'
import { isRecord } from '#model/base/is-record.ts'
import { anybodysKey, keepValue, parseValue, readValue } from '#platform/device-values.ts'
import { formatDay } from '#platform/format-moment.ts'

interface Answer {
  results?: Open5eResults
  notice?: string
  error?: string
  /** Another try may bring more. */
  mayRetry?: boolean
}

interface Search extends Answer {
  /** The newest search, which stays when its answer has gone. */
  asked?: Open5eQuery | undefined
  isBusy: boolean
}

/** Searches the open rules. Only the newest search is answered, and only while `scope` stays the same. */
export function useOpen5eSearch(scope: string): Search & { ask: (query: Open5eQuery) => Promise<void> } {
  const [search, setSearch] = useState<Search>({ isBusy: false })
  const newest = useRef(0)
  useLayoutEffect(
    () => () => {
      newest.current += 1
      setSearch(({ asked }) => ({ asked, isBusy: false }))
    },
    [scope],
  )
  const ask = async (query: Open5eQuery) => {
    newest.current += 1
    const request = newest.current
    const show = (answer: () => Answer) => {
      if (request === newest.current) setSearch({ ...answer(), asked: query, isBusy: false })
    }
    setSearch({ asked: query, isBusy: true })
    try {
      const results = await searchCampaignOpen5e(query)
      show(() => ({
        results,
        ...(!keepSearch(query, results) && { notice: 'Results could not be saved on this device.' }),
      }))
    } catch (error) {
      show(() => answerInstead(query, error))
    }
  }
  return { ...search, ask }
}

/** Sentences of the server that have nothing to do with the service: what was saved is closed then, too. */
const accessRefusal =
  /disabled by your DM|paused while an encounter|not seated|room is closed|campaign is closed|No table uses|restricted account|Account access|Account suspended|permanently banned|Sign in to the account/i

function answerInstead(query: Open5eQuery, error: unknown): Answer {
  const told = open5eErrorMessage(error)
  if (accessRefusal.test(told)) return { error: told }
  const key = JSON.stringify(query)
  const saved = savedSearches().find((search) => search.key === key)
  if (!saved) return { error: told, mayRetry: true }
  const day = formatDay(saved.at)
  return {
    results: saved.data,
    notice: `Saved results from ${day}. Open5e is unavailable; these may be out of date.`,
  }
}

interface Open5eCacheEntry {
  /** The query's JSON text. */
  key: string
  at: string
  data: Open5eResults
}

const cacheKey = anybodysKey('coinreckon.open5e.search.v1')
const mostSaved = 20

/** The newest first. */
function savedSearches(): Open5eCacheEntry[] {
  const saved = parseValue(readValue(cacheKey))
  return Array.isArray(saved) ? saved.filter(isCacheEntry) : []
}

function isCacheEntry(value: unknown): value is Open5eCacheEntry {
  return isRecord(value) && isRecord(value['data']) && Array.isArray(value['data']['entries'])
}

/** Says whether the device had room for it. */
function keepSearch(query: Open5eQuery, data: Open5eResults): boolean {
  const key = JSON.stringify(query)
  const others = savedSearches().filter((search) => search.key !== key)
  const searches = [{ key, at: new Date().toISOString(), data }, ...others].slice(0, mostSaved)
  return keepValue(cacheKey, JSON.stringify(searches))
}
