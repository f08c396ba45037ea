/** The events for which a sound plays: new dishes for a kitchen station, a called course, or news for the waiters. */
export type SoundKind = 'kds_nuovo' | 'kds_chiama' | 'sala';

interface Strike {
  /** When the tone begins, in seconds after the start of the sound. */
  at: number;
  pitch: number;
}

interface Sound {
  strikes: Strike[];
  /** How fast a tone fades. The tones of urgent sounds are short. */
  fading: number;
  /** Volume of a tone's higher octaves, which are audible in a noisy kitchen. */
  brightness: number;
}

const SOUNDS: Record<SoundKind, Sound> = {
  kds_nuovo: {
    strikes: [
      { at: 0, pitch: 988 },
      { at: 0.16, pitch: 1319 },
    ],
    fading: 6,
    brightness: 0.5,
  },
  kds_chiama: {
    strikes: [0, 0.11, 0.22, 0.5, 0.61, 0.72].map((at) => ({ at, pitch: 1760 })),
    fading: 16,
    brightness: 0.9,
  },
  sala: {
    strikes: [
      { at: 0, pitch: 784 },
      { at: 0.22, pitch: 587 },
    ],
    fading: 4,
    brightness: 0.15,
  },
};

const players = new Map<SoundKind, HTMLAudioElement>();

/** Loads the audio players on the user's first click. New orders would otherwise be silent on an iPad or iPhone. */
export function prepareSounds() {
  const ready = ({ isTrusted }: Event) => {
    if (!isTrusted) return;
    removeEventListener('click', ready, true);
    for (const kind of Object.keys(SOUNDS) as SoundKind[]) {
      const player = new Audio();
      player.load();
      players.set(kind, player);
    }
  };
  addEventListener('click', ready, true);
}

/** Plays a sound from the beginning. Browsers may refuse this until the user has touched the page. */
export async function suonaNotifica(kind: SoundKind) {
  const player = players.get(kind) ?? new Audio();
  players.set(kind, player);
  if (!player.src) player.src = URL.createObjectURL(recording(samplesOf(SOUNDS[kind])));
  player.currentTime = 0;
  try {
    await player.play();
  } catch (error) {
    if ((error as Error).name === 'NotAllowedError')
      console.warn('Audio in attesa del primo click sullo schermo.');
  }
}

const SAMPLE_RATE = 22_050;
const RINGING = 5;
const ATTACK = 0.004;

/** Computes the sound wave of a bell: its tones with their octaves. Higher octaves fade sooner. */
function samplesOf({ strikes, fading, brightness }: Sound) {
  const length = strikes.at(-1)!.at + RINGING / fading;
  return Int16Array.from({ length: length * SAMPLE_RATE }, (_, sample) => {
    const wave = strikes.map(({ at, pitch }) => {
      const time = sample / SAMPLE_RATE - at;
      if (time < 0) return 0;
      const tone = (octave: number) =>
        Math.sin(2 * Math.PI * pitch * octave * time) * Math.exp(-fading * octave * time);
      return Math.min(1, time / ATTACK) * (tone(1) + brightness * tone(2) + brightness ** 2 * tone(4));
    });
    return 32_000 * Math.tanh(wave.reduce((sum, part) => sum + part, 0));
  });
}

/** Converts audio samples to a sound file (WAVE) with one channel and 16 bits. */
function recording(samples: Int16Array<ArrayBuffer>): Blob {
  const size = samples.byteLength;
  const format = [16, 0x0001_0001, SAMPLE_RATE, SAMPLE_RATE * 2, 0x0010_0002];
  const lengths = (...numbers: number[]) => new Uint32Array(numbers);
  const parts = ['RIFF', lengths(36 + size), 'WAVEfmt ', lengths(...format), 'data', lengths(size), samples];
  return new Blob(parts, { type: 'audio/wav' });
}
