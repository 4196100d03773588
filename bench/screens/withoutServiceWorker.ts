/** It would answer with the app's own first page instead of this one. */
navigator.serviceWorker.register = () => Promise.reject(new Error('Not while measuring'));
