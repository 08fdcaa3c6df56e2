import { useEffect, useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { anybodysKey, keepValue, readValue } from '#platform/device-values.ts'
import { inOneWindow } from '#platform/in-one-window.ts'
import { getActiveCampaignId } from '#storage/state/active-campaign.ts'
import {
  areDisplaysDriven,
  type DisplayController,
  isPlayerDisplaySessionId,
  openDisplayLine,
  playerDisplayChannelName,
} from './display-line.ts'

/** Displays stay open when this window is loaded anew, or the DM tries to be a player: by this they are found again. */
const sessionKey = anybodysKey('coinreckon.player-display.v1')

interface DisplayLine {
  line: DisplayController | undefined
  /** Opens a display with the session that it joins: all displays of one window show the same. */
  join: (open: (sessionId: string) => void) => void
  /** Takes over the displays of a window that was closed, perhaps last week: they wait for the next one. */
  takeOver: () => Promise<void>
}

export function useDisplayLine(): DisplayLine {
  const [sessionId, setSessionId] = useState(() => readValue(sessionKey, 'sessionStorage') ?? '')
  const [line, setLine] = useState<DisplayController>()
  useEffect(() => {
    if (!isPlayerDisplaySessionId(sessionId)) return undefined
    const campaignId = getActiveCampaignId()
    const stay = new AbortController()
    const drive = () =>
      new Promise<void>((done) => {
        const driven = openDisplayLine(sessionId, () => campaignId === getActiveCampaignId())
        setLine(driven)
        stay.signal.addEventListener('abort', () => {
          driven.close()
          setLine(undefined)
          done()
        })
      })
    // A tab that was copied has the same session: the displays go on showing what the first one sends.
    inOneWindow(playerDisplayChannelName(sessionId), stay.signal, drive).catch(() => undefined)
    return () => stay.abort()
  }, [sessionId])
  const follow = (id: string) => {
    keepValue(sessionKey, id, 'sessionStorage')
    setSessionId(id)
  }
  return {
    line,
    join(open) {
      const joined = line ? sessionId : randomId()
      // First: this page goes on while Firefox makes a window, but can't read then what the display is to show.
      open(joined)
      keepValue(sessionKey, joined)
      follow(joined)
    },
    async takeOver() {
      const left = readValue(sessionKey)
      // Only secure pages can tell whether another window drives them.
      if (left !== null && sessionId === '' && isSecureContext && !(await areDisplaysDriven())) follow(left)
    },
  }
}
