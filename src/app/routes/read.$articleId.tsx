import { createFileRoute } from '@tanstack/react-router'
import { ReadArticlePage } from '#library/books/read-article-page.tsx'

export const Route = createFileRoute('/read/$articleId')({
  component: function ReadArticle() {
    return <ReadArticlePage {...Route.useParams()} />
  },
})
