/** Whether somebody went on from this page and now sees it again: it has to be as high as it was from the start. */
export const comesBack = () => Boolean(window.history.state?.forward)
