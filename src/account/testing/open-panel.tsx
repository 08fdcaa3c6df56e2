import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { render } from '@testing-library/react'
import type { ReactNode } from 'react'
import { vi } from 'vitest'

export interface AskedQuestion {
  operation: string
  query: Record<string, string>
  body: Record<string, unknown>
}

/**
 * Shows a part of the account page. `answer` stands in for the account service: what it throws is a refusal, and a TypeError a lost connection. Gives all
 * questions that were asked.
 */
export async function openPanel(
  panel: ReactNode,
  answer: (question: AskedQuestion) => unknown,
): Promise<AskedQuestion[]> {
  const asked: AskedQuestion[] = []
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
    const { pathname, searchParams } = new URL(address, 'https://coinreckoner.example')
    const question = {
      operation: pathname.replace('/api/account/', ''),
      query: Object.fromEntries(searchParams),
      body: typeof body === 'string' ? (JSON.parse(body) as Record<string, unknown>) : {},
    }
    asked.push(question)
    try {
      return Response.json(await answer(question))
    } catch (error) {
      if (error instanceof TypeError) throw error
      return Response.json({ error: (error as Error).message }, { status: 400 })
    }
  })
  const routeTree = createRootRoute({ component: () => panel })
  const router = createRouter({ routeTree, history: createMemoryHistory() })
  await router.load()
  render(<RouterProvider router={router as never} />)
  return asked
}
