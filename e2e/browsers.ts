const launchOptions = (executablePath = '/usr/bin/chromium') => ({
  executablePath,
  args: ['--disable-background-networking', '--disable-component-update', '--disable-sync', '--no-first-run'],
})

/** The headless shell, if installed, needs a third less memory and processor time. */
export const headlessBrowser = launchOptions(process.env.HEADLESS_SHELL ?? process.env.CHROMIUM)

/** The complete browser, which also receives push messages. */
export const fullBrowser = launchOptions(process.env.CHROMIUM)
