/** The friend's phone: what it does takes no time from this one. */
addEventListener('message', ({ data: { relay, frames } }) => {
  const socket = new WebSocket(relay);
  socket.addEventListener('open', () => {
    for (const frame of frames) socket.send(frame);
  });
});
