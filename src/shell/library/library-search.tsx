import { useLocation, useRouter } from '@tanstack/react-router'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useLibraryTexts } from '#ledger/library/library-texts.ts'
import { type Store, useStored } from '#platform/store.ts'
import { Form } from '#ui/controls/form.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { navigateTo } from '../links/navigate-to.ts'
import { usePaneSide } from '../panes/pane-side.ts'
import { typedQuery } from './typed-query.ts'

const pause = 180

/** Leads to what the library has on these words, from wherever one reads. */
export function LibrarySearch() {
  const router = useRouter()
  const typed = typedQuery(usePaneSide())
  const text = useStored(typed)
  const address = useLocation({ select: ({ search }) => ('q' in search ? search.q : undefined) ?? '' })
  const here = useLocation({ select: ({ pathname }) => pathname })
  const field = useRef<HTMLInputElement>(null)
  const sent = useRef(address)
  const [isUsed, setUsed] = useState(false)

  const search = (words: string) => {
    sent.current = words
    // Each pause would be a step on the way back.
    navigateTo(router, `/books?${new URLSearchParams({ q: words }).toString()}`, { replace: address !== '' })
  }
  const searchTyped = () => {
    // Whoever has pressed what was found already is on the way there.
    if (router.history.location.pathname !== here) return
    if (text !== undefined && text.trim() !== address) search(text.trim())
  }

  useEffect(() => {
    const timer = setTimeout(searchTyped, pause)
    return () => clearTimeout(timer)
    // oxlint-disable-next-line react/exhaustive-deps -- only another letter begins the pause anew
  }, [text, address])
  useEffect(() => {
    if (address !== sent.current) typed.write(undefined)
    sent.current = address
  }, [address, typed])
  useHandover(field, typed)

  return (
    <Form role="search" className="book-search" onSend={searchTyped}>
      <SearchField
        ref={field}
        label="Search entries"
        placeholder="Search the library"
        value={text ?? address}
        onChange={typed.write}
        onFocus={() => {
          setUsed(true)
          void router.preloadRoute({ to: '/books' })
        }}
      />
      {isUsed && <ReadTexts />}
    </Form>
  )
}

/** Reads them while the first word is typed. */
function ReadTexts() {
  useLibraryTexts()
  return null
}

let handedOver: Store<string | undefined> | undefined

/** The whole frame is drawn anew on the way from a book to what is found. Whoever types goes on in the next field. */
function useHandover(field: React.RefObject<HTMLInputElement | null>, typed: Store<string | undefined>): void {
  useLayoutEffect(() => {
    const input = field.current
    if (handedOver === typed) {
      handedOver = undefined
      input?.focus()
      input?.setSelectionRange(input.value.length, input.value.length)
    }
    return () => {
      if (document.activeElement !== input) {
        typed.write(undefined)
        return
      }
      handedOver = typed
      queueMicrotask(() => {
        if (handedOver !== typed) return
        handedOver = undefined
        typed.write(undefined)
      })
    }
  }, [field, typed])
}
