const SIGNED_IN = 'zelu_signed_in';

/** Remembers what the next start of the page shows first: the frame of somebody signed in, or the sign-in card. */
export function rememberSignIn(isSignedIn: boolean) {
  if (isSignedIn) localStorage.setItem(SIGNED_IN, 'true');
  else localStorage.removeItem(SIGNED_IN);
  document.documentElement.classList.toggle('starting', isSignedIn);
}

/** Takes the empty frame away, once there is something to see, or to say. */
export const endStart = () => document.documentElement.classList.remove('starting');
