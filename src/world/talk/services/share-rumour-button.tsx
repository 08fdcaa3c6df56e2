/*
 * Sends a rumour to the party as a chat message and shows on the button how that went. The status
 * that the command returns becomes the button's state, which picks the label and decides whether
 * another press is possible.
 */
import { useState } from 'react'
import { runCommand } from '#ledger/run.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { cutText } from '#model/base/text.ts'
import { TextButton } from '#ui/controls/text-button.tsx'

interface ShareRumourButtonProps {
  text: string
  npcName: string
  /** Whoever tells the others. */
  purseId: string
}

const longestMessage = 500

function rumourShareText(npcName: string, text: string): string {
  const whole = `Rumour from ${npcName}: ${text}`
  // One place is kept for the ellipsis: 500 characters pass whole, while 501 are cut with a limit
  // of 499.
  return whole.length > longestMessage ? `${cutText(whole, longestMessage - 1)}…` : whole
}

const labels = {
  idle: 'Share in party chat',
  busy: 'Share in party chat',
  committed: 'Shared in party chat',
  pending: 'Saved as pending · check sync status',
  failed: "Couldn't share · try again",
}

/** Tells the party what somebody paid to hear. */
export function ShareRumourButton({ text, npcName, purseId }: ShareRumourButtonProps) {
  // A JSON array keeps the parts of the key apart: "a", "bc" and "ab", "c" give different keys.
  const { commandId } = useCommandId(JSON.stringify([purseId, npcName, text]))
  const [state, setState] = useState<keyof typeof labels>('idle')
  const share = async () => {
    setState('busy')
    try {
      const message = rumourShareText(npcName, text)
      const { status } = await runCommand({ kind: 'message', id: commandId, to: 'party', purseId, text: message })
      setState(status)
    } catch {
      setState('failed')
    }
  }
  // A press counts only from idle or after a failure, so a message that is under way, committed or
  // pending isn't sent twice from here.
  return (
    <TextButton disabled={state !== 'idle' && state !== 'failed'} onClick={() => void share()}>
      {labels[state]}
    </TextButton>
  )
}
