// These functions run inside the page, so each stands alone.

/** What a page says while its requests fail as if it were true, and whether it says that they failed. */
export function statementOf(part: Element): { saysSo: boolean; claims: string[] } {
  const claims = new Set<string>()
  const nothing = /^(?:暂无|没有|尚无|还没有|未找到|无数据)|共 0 /
  const zero = /^[¥$]?\s*-?0(?:\.0+)?\s*(?:%|\p{Script=Han}{1,2})?$/u
  const texts = document.createTreeWalker(part, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode.nodeValue!.trim()
    const element = texts.currentNode.parentElement!
    if (!nothing.test(text) && !zero.test(text)) continue
    if (!element.checkVisibility() || element.closest('label, .ant-select, .ant-picker')) continue
    claims.add((element.parentElement ?? element).innerText.replace(/\s+/g, ' ').slice(0, 40))
  }
  const { innerText } = part as HTMLElement
  if (!innerText.trim() && !part.querySelector('canvas, img, iframe')) claims.add('(nothing at all)')
  return { saysSo: /失败|重试|服务器出错/.test(innerText), claims: [...claims] }
}

/** Presses every retry that shows, also in the lists of selects, and says how many there were. */
export async function retryAll(part: Element): Promise<number> {
  const shown = (within: ParentNode, selector: string) =>
    [...within.querySelectorAll<HTMLElement>(selector)].filter((element) => element.checkVisibility())
  const retries = (within: ParentNode) =>
    shown(within, 'button:not(:disabled)').filter((button) =>
      /^(?:重试|重新加载|重新检查)/.test(button.innerText.replace(/\s/g, '')),
    )
  const buttons = retries(part)
  for (const button of buttons) button.click()
  if (buttons.length) return buttons.length
  const select = shown(part, '.ant-select').find((each) => each.innerText.includes('加载失败'))
  if (!select) return 0
  select.querySelector('input')!.focus()
  await new Promise((resolve) => setTimeout(resolve, 50))
  document.activeElement!.dispatchEvent(new MouseEvent('mousedown', { bubbles: true, cancelable: true }))
  await new Promise((resolve) => setTimeout(resolve, 200))
  const offered = retries(document)
  for (const button of offered) button.click()
  return offered.length
}
