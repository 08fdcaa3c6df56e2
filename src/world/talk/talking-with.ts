import { useEffect } from 'react'

/** Each screen on which a conversation is open, two of them side by side at times. */
const open: string[] = []

/** Says that a conversation is in sight: what that NPC answers is read there. */
export function useTalkingWith(npcId: string): void {
  useEffect(() => {
    open.push(npcId)
    return () => void open.splice(open.indexOf(npcId), 1)
  }, [npcId])
}

export const isTalkingWith = (npcId: string) => open.includes(npcId)
