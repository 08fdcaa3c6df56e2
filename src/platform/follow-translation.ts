/**
 * A browser that translates the page changes its texts behind React's back, which goes on with those that were there: what
 * it changes would never be seen, and what it removes would end the screen. Chrome puts a `font` element in the place of
 * each text: whatever happens to such a text happens to what stands for it. Firefox has the first text of an element say
 * what all of them said, and takes the others away: they come back before React changes anything there.
 */
export function followTranslation(): void {
  const standIns = new WeakMap<Node, ChildNode>()
  /** Those that stand for a text already: the next text's one may lie beside it. */
  const taken = new WeakSet<Node>()
  const shown = <Child extends Node | null>(parent: Node, child: Child): Child => {
    const standIn = child && child.parentNode !== parent ? standIns.get(child) : undefined
    return standIn?.parentNode === parent ? (standIn as Node as Child) : child
  }
  /** What lay in an element before its texts were joined, and what each of them said. */
  const joined = new WeakMap<Node, (readonly [Node, string | undefined])[]>()
  // oxlint-disable-next-line typescript/unbound-method -- `call` gives them their node
  const { removeChild, insertBefore, appendChild } = Node.prototype
  const part = (parent: Node) => {
    let next: Node | null = null
    for (const [node, text] of joined.get(parent)?.toReversed() ?? []) {
      if (text !== undefined) node.textContent = text
      // What has the focus loses it when it moves.
      if (node.parentNode !== parent || node.nextSibling !== next) insertBefore.call(parent, node, next)
      next = node
    }
    joined.delete(parent)
  }
  Node.prototype.removeChild = function <Child extends Node>(this: Node, child: Child) {
    part(this)
    return removeChild.call(this, shown(this, child)) as Child
  }
  Node.prototype.insertBefore = function <Child extends Node>(this: Node, added: Child, next: Node | null) {
    part(this)
    return insertBefore.call(this, added, shown(this, next)) as Child
  }
  Node.prototype.appendChild = function <Child extends Node>(this: Node, added: Child) {
    part(this)
    return appendChild.call(this, added) as Child
  }
  /** The new text takes its place again, and is translated in its turn. */
  const beforeChange = (text: Text, putBack: () => void) =>
    Object.defineProperty(text, 'nodeValue', {
      configurable: true,
      get: () => text.data,
      set: (value: string) => {
        putBack()
        text.data = value
        Reflect.deleteProperty(text, 'nodeValue')
      },
    })
  new MutationObserver((records) => {
    const said = new Map<Node, string | null>()
    const emptied = new Map<Node, Set<Node>>()
    for (const { type, target, oldValue, removedNodes, addedNodes, previousSibling, nextSibling } of records) {
      if (type === 'characterData' && !said.has(target)) said.set(target, oldValue)
      const [text] = removedNodes
      if (!text) continue
      emptied.set(target, (emptied.get(target) ?? new Set()).add(text))
      if (!(text instanceof Text) || text.isConnected) continue
      const standIn = [addedNodes[0], previousSibling, nextSibling].find(
        (node) => node?.nodeName === 'FONT' && !taken.has(node),
      ) as ChildNode | undefined
      if (!standIn) continue
      taken.add(standIn)
      standIns.set(text, standIn)
      beforeChange(text, () => standIns.get(text)?.replaceWith(text))
    }
    for (const [parent, nodes] of emptied) {
      const texts = Array.from(nodes).filter((node) => node instanceof Text)
      // One came back and says something else, and another one didn't.
      if (!texts.some((text) => text.parentNode === parent && said.has(text))) continue
      if (texts.every((text) => text.isConnected)) continue
      const held = Array.from(
        nodes,
        (node) => [node, node instanceof Text ? (said.get(node) ?? node.data) : undefined] as const,
      )
      joined.set(parent, held)
      for (const text of texts) beforeChange(text, () => part(parent))
    }
  }).observe(document, { childList: true, subtree: true, characterDataOldValue: true })
}
