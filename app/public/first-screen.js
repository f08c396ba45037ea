// Runs before anything is drawn: a signed-in user sees a saved picture of the first screen, or else an empty frame, and
// not the sign-in card. A click on the picture takes effect once the application has replaced it.
const account = localStorage.getItem('zelu_signed_in');

// Download the application now. If nobody is signed in, do not parse it yet: that would delay the sign-in card.
const next = document.createElement('link');
if (account) next.rel = 'modulepreload';
else Object.assign(next, { rel: 'preload', as: 'script', crossOrigin: '', fetchPriority: 'low' });
next.href = document.currentScript.dataset.next;
document.head.append(next);

if (account) {
  const root = document.documentElement;
  root.classList.add('starting');

  const picture = JSON.parse(localStorage.getItem('zelu_first_screen'));
  if (picture?.account === account) {
    const show = () => {
      const card = document.getElementById(picture.card);
      root.lang = picture.language;
      for (const [id, isHidden] of picture.hidden)
        document.getElementById(id)?.classList.toggle('hidden', isHidden);
      for (const [key, text] of picture.texts)
        for (const marked of card.querySelectorAll(`[data-i18n="${key}"]`)) marked.textContent = text;
      const list = document.getElementById('location-buttons-list');
      if (picture.list) {
        list.innerHTML = picture.list;
        list.dataset.picture = '';
      }
      card.classList.remove('hidden');
      document.getElementById('app').classList.remove('hidden');
    };
    document.addEventListener('readystatechange', show, { once: true });

    const hold = (event) => {
      const button = event.target.closest('button');
      if (!button || !(root.classList.contains('starting') || button.closest('[data-picture]'))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      for (const other of document.querySelectorAll('[data-pressed]')) {
        delete other.dataset.pressed;
        other.ariaBusy = null;
      }
      button.dataset.pressed = '';
      button.ariaBusy = 'true';
    };
    document.addEventListener('click', hold, true);
  }
}
