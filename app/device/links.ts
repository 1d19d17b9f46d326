/**
 * Subscribes to links that the phone opens with this app. A native build calls `handleOpenURL` for each; a browser
 * loads the address itself.
 */
export const onLinkOpened = (listener: (link: string) => void) =>
  void Object.assign(window, { handleOpenURL: (link: string) => setTimeout(() => listener(link)) })
