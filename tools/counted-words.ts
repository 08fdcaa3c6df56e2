/** The house rule for counted words: `countOf` alone sets a number before them, since there may be one. */
interface Node {
  type: string
  name?: string
  value?: unknown
  callee?: Node
  property?: Node
  expression?: Node
}

interface Template extends Node {
  expressions: readonly Node[]
  quasis: readonly { value: { cooked: string } }[]
}

interface Element extends Node {
  children: readonly Node[]
}

/**
 * Whole names only: `days` is a count, `daysLeft` isn't.
 */
const counts = /^(?:length|size|count|quantity|units|days|hours|formatCount|toLocaleString)$/

/** `tokens.length`, `count`, `formatCount(left)` */
function isCount(node: Node | undefined): boolean {
  // A call is judged by what it calls, so `formatCount(left)` counts whatever `left` is. A
  // property goes before a plain name: `tokens.length` is judged by `length`.
  const what = node?.type === 'CallExpression' ? node.callee : node
  return counts.test(what?.property?.name ?? what?.name ?? '')
}

/** " tokens …", " new quests …", but not " is …" or " in progress" */
const countedWord = /^ (?:[a-z]+ )?(?!has\b|does\b)[A-Za-z]+[^\Waius]s\b/

interface RuleContext {
  report(fault: { node: unknown; message: string }): void
}

export default {
  meta: { name: 'words' },
  rules: {
    counted: {
      create(context: RuleContext) {
        // Line breaks and indents in markup shrink to one space, which `countedWord` expects.
        // Where no text follows, `next` becomes "undefined", which has no leading space and so
        // never matches.
        const look = (node: Node | undefined, next: unknown) => {
          if (isCount(node) && countedWord.test(String(next).replace(/\s+/g, ' ')))
            context.report({ node, message: 'Count it with countOf of #model/base/text.ts: “1 items” is no English.' })
        }
        // A child without an `expression`, such as text or an element, is no count.
        const lookAmong = ({ children }: Element) => {
          for (const [place, child] of children.entries()) look(child.expression, children[place + 1]?.value)
        }
        return {
          TemplateLiteral({ expressions, quasis }: Template) {
            // A template has one more piece of text than expressions, so what follows expression 0
            // is piece 1: " items" in `${count} items`.
            for (const [place, node] of expressions.entries()) look(node, quasis[place + 1]?.value.cooked)
          },
          JSXElement: lookAmong,
          JSXFragment: lookAmong,
        }
      },
    },
  },
}
