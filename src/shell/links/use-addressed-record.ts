import { useLocation, useNavigate } from '@tanstack/react-router'

/**
 * The record beside a list that the address names, and the way to open another one, or the list: so the way back leads to
 * the list, and asks when something isn't saved.
 */
export function useAddressedRecord(name: 'faction' | 'npc' | 'quest') {
  const openId = useLocation({ select: ({ search }) => (search as Partial<Record<string, string>>)[name] })
  const navigate = useNavigate()
  /** `saved`: nothing is lost by it, so nothing is asked; and the way back doesn't lead to the form that was saved. */
  const open = (id?: string, saved = false) =>
    void navigate({
      to: '.',
      // The conversation that a link led to was with somebody else.
      search: (now) => ({ ...now, [name]: id, talk: undefined }),
      resetScroll: false,
      ignoreBlocker: saved,
      replace: saved,
    })
  return { openId, open }
}
