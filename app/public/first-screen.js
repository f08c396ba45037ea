// Runs before anything is drawn: whoever is signed in on this device sees the frame at once, and no sign-in card.
if (localStorage.getItem('zelu_signed_in')) {
  document.documentElement.classList.add('starting');
  const next = document.createElement('link');
  next.rel = 'modulepreload';
  next.href = document.currentScript.dataset.next;
  document.head.append(next);
}
