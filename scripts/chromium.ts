import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { chromium } from '@playwright/test'

/** The shell has the browser's engine without its windows. */
const SHELL = 'chromium-headless-shell'
const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']

function onPath(names: string[]): string | undefined {
  for (const name of names) {
    try {
      return execFileSync('which', [name], { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim()
    } catch {
      // Not under this name.
    }
  }
  return undefined
}

const bundled = () => (existsSync(chromium.executablePath()) ? chromium.executablePath() : undefined)

function attempt(command: string, ...args: string[]): void {
  try {
    execFileSync(command, args, { stdio: 'ignore' })
  } catch {
    // The next way is tried.
  }
}

/**
 * Of several such switches Chromium takes the last, so Playwright's own list is repeated here. The last two are the
 * address bar's pop-ups, which would start two more renderers for every context.
 */
const DISABLED_FEATURES = `AvoidUnnecessaryBeforeUnloadCheckSync DestroyProfileOnBrowserClose HttpsUpgrades
  HttpsFirstBalancedModeAutoEnable LensOverlay MediaRouter PaintHolding SuppressFullscreenFromUnfocusedView
  ThirdPartyStoragePartitioning AvoidCorsURLLoaderRestartOnRedirect TcpPortRandomizationWin OptimizationHints
  NetworkTimeServiceQuerying AimEnabled PreconnectToSearch WebUIOmniboxPopup WebUIOmniboxAimPopup`

export const CHROMIUM_ARGS = [
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--no-first-run',
  `--disable-features=${DISABLED_FEATURES.split(/\s+/).join(',')}`,
]

/** The whole browser, for measurements and for what the shell can't show, such as PDF files. */
export const findChromium = (): string => found(BROWSERS)

/** For journeys: the shell does them with a fifth less processor time. */
export const findShell = (): string => found([SHELL, ...BROWSERS])

/** From CHROMIUM_PATH, the PATH, Playwright's own, or newly installed. */
function found(names: string[]): string {
  const find = () => process.env.CHROMIUM_PATH || onPath(names) || bundled()
  const program = find() ?? (install(), find())
  if (!program) throw new Error('No Chromium found. Install one or set CHROMIUM_PATH to its program.')
  return program
}

function install(): void {
  console.log('Installing Chromium for the browser tests …')
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    attempt('apt-get', 'update')
    attempt('apt-get', 'install', '-y', 'chromium', 'fonts-noto-cjk')
    // Older releases have no such package.
    attempt('apt-get', 'install', '-y', SHELL)
  } else {
    attempt('npx', 'playwright', 'install', 'chromium')
  }
}
