/**
 * A browser that translates the page puts a `font` element in the place of each text, and React goes on with the text that
 * was there: what it changes would never be seen, and what it removes would end the screen. So whatever happens to such a
 * text happens to what stands for it.
 */
export function followTranslation(): void {
  const standIns = new WeakMap<Node, ChildNode>()
  /** Those that stand for a text already: the next text's one may lie beside it. */
  const taken = new WeakSet<Node>()
  const shown = <Child extends Node | null>(parent: Node, child: Child): Child => {
    const standIn = child && child.parentNode !== parent ? standIns.get(child) : undefined
    return standIn?.parentNode === parent ? (standIn as Node as Child) : child
  }
  // oxlint-disable-next-line typescript/unbound-method -- `call` gives them their node
  const { removeChild, insertBefore } = Node.prototype
  Node.prototype.removeChild = function <Child extends Node>(this: Node, child: Child) {
    return removeChild.call(this, shown(this, child)) as Child
  }
  Node.prototype.insertBefore = function <Child extends Node>(this: Node, added: Child, next: Node | null) {
    return insertBefore.call(this, added, shown(this, next)) as Child
  }
  new MutationObserver((records) => {
    for (const { removedNodes, addedNodes, previousSibling, nextSibling } of records) {
      const [text] = removedNodes
      if (!(text instanceof Text) || text.isConnected) continue
      const standIn = [addedNodes[0], previousSibling, nextSibling].find(
        (node) => node?.nodeName === 'FONT' && !taken.has(node),
      ) as ChildNode | undefined
      if (!standIn) continue
      taken.add(standIn)
      standIns.set(text, standIn)
      // The new text takes its place again, and is translated in its turn.
      Object.defineProperty(text, 'nodeValue', {
        configurable: true,
        get: () => text.data,
        set: (value: string) => {
          text.data = value
          standIns.get(text)?.replaceWith(text)
          Reflect.deleteProperty(text, 'nodeValue')
        },
      })
    }
  }).observe(document, { childList: true, subtree: true })
}
