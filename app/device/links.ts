/**
 * Hears of links that the phone opens with this app. The shell of a phone build calls `handleOpenURL` for each;
 * a browser opens the address itself.
 */
export const linksOpened = (listener: (link: string) => void) =>
  void Object.assign(window, { handleOpenURL: (link: string) => setTimeout(() => listener(link)) })
