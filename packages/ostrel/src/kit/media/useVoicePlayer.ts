/*
 * Plays one voice message and exposes its state, the seconds left and a toggle. Starting takes the
 * page-wide voice slot, which pauses another holder; pause, reset and fail all pass through stop,
 * which gives the slot, the ticker and the listener back. The audio element outlives a pause, so
 * playback goes on from there, but not a reset.
 */
import { onDeactivated, onScopeDispose, ref, watch } from 'vue'
import { newest } from '../../engine/newest'
import { releaseVoiceSlot, takeVoiceSlot } from './activeVoice'

interface VoiceSource {
  url: () => string
  /** Whole seconds. */
  length: () => number
}

const TICK_MS = 250

export function useVoicePlayer(source: VoiceSource) {
  const state = ref<'idle' | 'playing' | 'paused' | 'failed'>('idle')
  const remaining = ref(source.length())
  let player: HTMLAudioElement | undefined
  let ticker: ReturnType<typeof setInterval> | undefined
  const begin = newest()

  watch(source.url, reset)
  onScopeDispose(reset)
  onDeactivated(() => state.value === 'playing' && pause())
  return { state, remaining, toggle }

  function toggle() {
    if (!source.url()) return
    if (state.value === 'playing') return pause()
    takeVoiceSlot(pause)
    state.value = 'playing'
    ticker = setInterval(countDown, TICK_MS)
    document.addEventListener('visibilitychange', pauseWhenHidden)
    play(player ?? open(source.url()))
  }

  function open(url: string): HTMLAudioElement {
    player = new Audio(url)
    player.preload = 'metadata'
    player.ontimeupdate = countDown
    player.onended = reset
    player.onerror = fail
    return player
  }

  function play(audio: HTMLAudioElement) {
    const isCurrent = begin()
    countDown()
    // The promise may be rejected after a pause or reset. stop() calls begin() too, so such a late
    // rejection is no longer current and does not show as a failure.
    audio.play().catch(() => isCurrent() && fail())
  }

  function fail() {
    reset()
    state.value = 'failed'
  }

  function countDown() {
    // Rounded up: 10 seconds with 3.2 played leave 7.
    remaining.value = Math.max(0, Math.ceil(source.length() - (player?.currentTime ?? 0)))
  }

  function pauseWhenHidden() {
    if (document.hidden) pause()
  }

  function pause() {
    stop()
    player?.pause()
    countDown()
    state.value = 'paused'
  }

  function reset() {
    stop()
    dropPlayer()
    countDown()
    state.value = 'idle'
  }

  function stop() {
    begin()
    releaseVoiceSlot(pause)
    clearInterval(ticker)
    document.removeEventListener('visibilitychange', pauseWhenHidden)
  }

  function dropPlayer() {
    if (!player) return
    // The handlers go first, so that a late event of the dropped element cannot reset its
    // successor.
    player.ontimeupdate = player.onended = player.onerror = null
    player.pause()
    player.removeAttribute('src')
    player.load()
    player = undefined
  }
}
