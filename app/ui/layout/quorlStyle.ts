import { readableOnCard, readableTextColor, safeColor } from '@/core/colors.ts'
import { people } from '@/core/people/people.ts'
import { ajax } from '@/core/requests/ajax.ts'
import type { Id } from '@api/common.ts'

/** Uses the hotel's colour as the main colour of the app. `hex` consists of six hexadecimal digits. */
export function setQuorlColorCss(hex: string | undefined) {
  const colour = safeColor(hex)
  if (!colour) return
  const style = document.documentElement.style
  style.setProperty('--q-primary', colour)
  style.setProperty('--on-primary', readableTextColor(colour))
  style.setProperty('--primary-text', readableOnCard(colour))
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', colour)
}

/**
 * Adds the style sheets that the operator has defined for the user's home hotel. They are only loaded once per page
 * load.
 */
export function setQuorlCss(userID: Id) {
  if (!document.getElementById('remote_css')) addRemoteStyle(userID)
  const { customCss } = people.getUserHomeQuorl(userID)
  if (customCss && !document.getElementById('custom_css')) {
    const href = `/css/custom/mobile.${encodeURIComponent(customCss)}?1`
    document.head.append(Object.assign(document.createElement('link'), { id: 'custom_css', rel: 'stylesheet', href }))
  }
}

/** Adds the cached style sheet, and then updates it. */
function addRemoteStyle(userID: Id) {
  const style = Object.assign(document.createElement('style'), { id: 'remote_css' })
  const request = ajax(`quorl/remote_style?user_id=${userID}`, { quiet: true })
  style.textContent = request.getStored<string>() ?? ''
  document.head.append(style)
  request.get<string>().then(
    css => {
      style.textContent = css
      request.setStored(undefined, css)
    },
    // Offline, the cached style sheet stays.
    () => undefined,
  )
}
