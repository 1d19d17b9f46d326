import { readableOnCard, readableTextColor, safeColor } from '@/core/colors.ts'
import { people } from '@/core/people/people.ts'
import { ajax } from '@/core/requests/ajax.ts'
import type { Id } from '@api/common.ts'

/** Colours the app in the quorl's colour, given as six hexadecimal digits. */
export function setQuorlColorCss(hex: string | undefined) {
  const colour = safeColor(hex)
  if (!colour) return
  const style = document.documentElement.style
  style.setProperty('--q-primary', colour)
  style.setProperty('--on-primary', readableTextColor(colour))
  style.setProperty('--primary-text', readableOnCard(colour))
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', colour)
}

/** The style sheets that its operator gives a person's home quorl, once for the life of the page. */
export function setQuorlCss(userID: Id) {
  const { head } = document
  if (!document.getElementById('remote_css')) {
    const style = Object.assign(document.createElement('style'), { id: 'remote_css' })
    const request = ajax(`quorl/remote_style?user_id=${userID}`, { quiet: true })
    style.textContent = request.getStored<string>() ?? ''
    head.append(style)
    request.get<string>().then(
      css => request.setStored(undefined, (style.textContent = css)),
      // Without a connection, what the device knows holds on.
      () => undefined,
    )
  }
  const { customCss } = people.getUserHomeQuorl(userID)
  if (customCss && !document.getElementById('custom_css')) {
    const href = `/css/custom/mobile.${encodeURIComponent(customCss)}?1`
    head.append(Object.assign(document.createElement('link'), { id: 'custom_css', rel: 'stylesheet', href }))
  }
}
